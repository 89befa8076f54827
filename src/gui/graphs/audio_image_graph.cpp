#include "gui/graphs/audio_image_graph.h"

#include "dsp/audiofile/audio_sample.h"

void TwAudioImageGraph::SetSample(std::shared_ptr<const TwAudioSample> sample) {
    peaks_ = sample ? std::make_unique<WaveformPeaks>(*sample) : nullptr;
    sample_ = std::move(sample);
    if (!GetEditor()) return;
    PrepareView(*GetEditor());
    GetEditor()->InvalidateGraph(*this);
}

void TwAudioImageGraph::PrepareView(TwGraphEditor& editor) {
    image_.Free();
    const TwRect& plot = editor.GetPlot();
    if (!sample_ || sample_->IsEmpty() || !TwPlotTransform::CanShow(plot)) return;
    image_.Create(plot.GetSize(), false, {255, 255, 255, 0});

    const TwInterval& time = vertical ? editor.GetZoomY() : editor.GetZoomX();
    const TwInterval& height = vertical ? editor.GetZoomX() : editor.GetZoomY();
    const TwInterval values{scale == WaveformScale::Linear ? -1.0 : 0.0, 1};
    const int last = sample_->GetLength() - 1;
    const auto toSample = [&](double share) {
        return int(std::clamp(sample_->GetLength() * share, 0.0, double(last)));
    };
    const auto opaque = [&](TwStdColor number) {
        TwColor result = editor.GetColor(number);
        result.alpha = 255;
        return result;
    };
    RenderWaveformImage(*sample_, image_,
                        {toSample(time.from), toSample(time.to), float(values.At(height.from)),
                         float(values.At(height.to)), scale, vertical},
                        opaque(TwStdColor::Red),
                        opaque(sample_->GetChannels() > 1 ? TwStdColor::Blue : TwStdColor::Shape),
                        peaks_.get());
}

void TwAudioImageGraph::Draw(const TwGraphEditor& editor, TwDrawer& drawer) {
    if (!image_.IsEmpty()) drawer.BitBlt(editor.GetPlot(), image_, {}, imageAlpha);
}
