#include "editor/signal/harmonics_window.h"

#include "core/random.h"
#include "editor/signal/sample_loading.h"
#include "gui/controls/button.h"
#include "gui/controls/standard_buttons.h"
#include "gui/core/panels.h"
#include "gui/core/side_layout.h"
#include "gui/edit/edit.h"
#include "gui/graphs/graph_editor.h"

namespace {

using Settings = TwSignalGeneratorSettings;

constexpr SettingRow<Settings> GeneratorRows[] = {
    {{"Harmonicity", "Harmonicity",
      "<name>Harmonicity</name> controls the ratio between natural harmonics and those, which sound "
      "disharmonically (despite the title \"harmonics\"). Assuming 1st harmonic is the fundamental, 2nd "
      "harmonic is 1 octave above, 4th is 2 octaves above, both can be considered very natural. 3rd harmonic "
      "is a 1 octave and 5th above the fundamental, and is still pretty harmonic, but less than octaves. 5th "
      "harmonic is 2 octaves and major 3rd above the fundamental. Such a tone may sound very disharmonic in "
      "minor scales for example. Higher harmonics are often very disharmonic and create typical ringing "
      "timbres. <p>When the harmonicity parameter is set to 100%, little more than octaves and fifths is "
      "left. By lowering the value more and more disharmonic harmonics are created and with 0% all "
      "frequencies are allowed. For values below 0% disharmonics are preferred, hence you can expect more "
      "ringing timbres.",
      ValueRow::Percents, -1, 1, 0.5},
     &Settings::harmonicity},
    {{"Slope", "Slope",
      "<name>Slope</name> defines the amount of higher harmonics compared to lower ones. When 0%, the higher "
      "harmonics have the same levels as lower ones. Typically you use values below 0%, which attenuates the "
      "higher harmonics making the resulting sound darker. Similarly values above 0% make the sound "
      "brighter. They favor the highest of 256 harmonics, so raise <reference>Count</reference> to hear "
      "them.",
      ValueRow::Percents, -1, 1, -0.5},
     &Settings::slope},
    {{"Fullness", "Fullness",
      "<name>Fullness</name> controls the number of generated harmonics. With values around 0% the resulting "
      "timbres will contain only a few harmonics making the sound clear. Higher values increase the number "
      "of harmonics making the timbre rich.",
      ValueRow::Percents, 0, 1, 0.5},
     &Settings::fullness},
    {{"FundamentalMinimum", "Fundamental minimum",
      "<name>Fundamental minimum</name> controls the minimum level of the fundamental (1st harmonic). Most "
      "sounds have the fundamental very strong as it carries the pitch.",
      ValueRow::Percents, 0, 1, 0.75},
     &Settings::fundamentalMinimum}};

constexpr SettingRow<Settings> PostProcessorRows[] = {
    {{"Sharpen", "Sharpen",
      "<name>Sharpen</name> is a sort of soft compression/expansion unit. Values below 0% increase the level "
      "of silent harmonics, while values above 0% decrease it.",
      ValueRow::Percents, -1, 1, 0},
     &Settings::postSharpen},
    {{"Noise", "Noise",
      "<name>Noise</name> defines the amount of noise added to the timbre. Noise can make the results dirty "
      "providing much richer timbres.",
      ValueRow::Percents, 0, 1, 0},
     &Settings::postNoise},
    {{"Clean", "Clean",
      "<name>Clean</name> controls the threshold of a gate. It basically attenuates or removes harmonics "
      "below this level making the output cleaner.",
      ValueRow::Percents, 0, 1, 0},
     &Settings::postClean},
    {{"Compress", "Compress",
      "<name>Compress</name> reduces the dynamic range of the harmonics by increasing levels of the silent "
      "ones, but keeping levels of the loud ones.",
      ValueRow::Percents, 0, 1, 0},
     &Settings::postCompress},
    {{"Harmonize", "Harmonize",
      "<name>Harmonize</name> creates additional higher harmonics from existing ones. This is especially "
      "useful to transform rich dirty disharmonic timbres into similarly rich but more harmonic timbres.",
      ValueRow::Percents, 0, 1, 0},
     &Settings::postHarmonize}};

constexpr SettingRow<Settings> AnalyzerRows[] = {
    {{"SampleRatio", "Sample ratio",
      "<name>Sample ratio</name> controls the ratio between the harmonics generator and the sample analyzer. "
      "When this is 0% the sample analyzer is disabled. When this is 100% the harmonics generator is "
      "disabled.",
      ValueRow::Percents, 0, 1, 1},
     &Settings::sampleRatio}};

} // namespace

TwSignalGeneratorEditorHarmonicsGenerator::TwSignalGeneratorEditorHarmonicsGenerator(
    TwWindow& owner, TwSignalGenerator& generator, TwValueControlKind kind)
    : TwWindow(owner, "TwSignalGeneratorHarmonicsGenerator", Translate("Harmonics generator")),
      generator_(generator) {
    saveSubControlState = false;
    SetCaptionType(TwCaptionType::Normal);
    SetHelpText(
        Translate("<name>Harmonics generator</name> is a powerful tool, that can generate various "
                  "harmonics-based timbres and even analyze a sample file and extract harmonics from it."));
    TwCloseButtonBar(this);

    auto* const top = new TwLayoutTop(this);
    TwPanel* const source = AddPanel(
        "Generator", "Generator",
        "<name>Generator panel</name> contains parameters of the harmonics generator. By touching any of the "
        "parameters, the harmonics are changed, however only <reference>Random seed</reference> button "
        "changes the structure completely. Other parameters can be used to tweak the results.",
        kind, GeneratorRows);
    auto* const seed = new TwButton(source, "NewSeed", MakeLabel("Random seed"));
    seed->SetHelpText(
        Translate("<name>Random seed button</name> generates a new series of harmonics. Pressing this "
                  "button will create a whole new timbre."));
    seed->onClick = [this] { DrawNewSeed(); };
    (new TwLayoutTop(source))->AppendControl(seed);
    top->AppendControl(source);
    top->AppendControl(AddPanel("PostProcessor", "Post-processor",
                                "<name>Post-processor panel</name> contains parameters of the harmonics "
                                "post-processor. The generator and sample analyzer first create a series of "
                                "harmonics, the timbre. These harmonics are mixed depending on the "
                                "<reference>Sample ratio</reference> parameter. After that the "
                                "post-processor is engaged, which can further transform the harmonics in "
                                "several ways.",
                                kind, PostProcessorRows));
    analyzer_ = AddPanel(
        "SampleAnalyzer", "Sample analyzer",
        "<name>Sample analyzer panel</name> contains parameters of the sample analyzer. If there is no "
        "sample loaded, the sample analyzer is turned off. Note that the samples are not stored with the "
        "plugin settings, only the path to the sample file is stored, so it can be used only on the same "
        "computer. However generated harmonics are not destroyed until you modify the settings somehow.",
        kind, AnalyzerRows);
    SetClientControl(analyzer_);
    AddAnalyzer();
    Actualise();
}

template<size_t Count> TwPanel* TwSignalGeneratorEditorHarmonicsGenerator::AddPanel(
    const char* name, const char* caption, const char* help, TwValueControlKind kind,
    const SettingRow<TwSignalGeneratorSettings> (&rows)[Count]) {
    auto* const panel = new TwPanel(this, TwString::Literal(name));
    panel->SetCaption(Translate(TwString::Literal(caption)), TwCaptionType::Normal);
    panel->SetHelpText(Translate(TwString::Literal(help)));
    AddSettingRows<Settings>(panel, kind, rows, generator_, generator_.lock, [this](TwControlValue* value) {
        value->OnNotify.Connect<&TwSignalGeneratorEditorHarmonicsGenerator::OnParameterChanged>(this);
        values_.push_back(value);
    });
    return panel;
}

void TwSignalGeneratorEditorHarmonicsGenerator::AddAnalyzer() {
    auto* const file = new TwButton(analyzer_, "File", MakeLabel("Load file"));
    file->SetHelpText(Translate("<name>Load file button</name> lets you select a sample file to analyze."));
    file->onClick = [this] { ChooseFile(); };
    (new TwLayoutTop(analyzer_))->AppendControl(file);

    log_ = new TwMultiLineEdit(analyzer_, "Log");
    log_->SetReadOnly(true);
    log_->SetControlType(TwControlType::Panel);
    log_->rows = 2;
    log_->layoutRatio.y = 0;
    (new TwLayoutBottom(analyzer_))->AppendControl(log_);

    sampleGraph_ = AddGraph(analyzer_, "Sample", "Sample",
                            "<name>Sample graph</name> shows the analyzed sample and contains a position "
                            "mark which shows the position in the sample which is analyzed and the harmonics "
                            "are extracted from. You can drag this vertical line to specify this position.");
    periodGraph_ =
        AddGraph(analyzer_, "SamplePeriod", "Period",
                 "<name>Period graph</name> shows the image of one period of the analyzed signal.");
    auto* const graphs = new TwLayoutHorizontal(analyzer_);
    graphs->AppendControl(sampleGraph_);
    graphs->AppendControl(periodGraph_);

    positionMark_.stdColor = TwStdColor::Red;
    positionMark_.value = &position_;
    positionMark_.OnChanged.Connect<&TwSignalGeneratorEditorHarmonicsGenerator::OnPositionChanged>(this);
    sampleGraph_->AddGraph(positionMark_);
    sampleGraph_->AddGraph(sample_);
    periodGraph_->AddGraph(period_);
}

TwGraphEditor* TwSignalGeneratorEditorHarmonicsGenerator::AddGraph(TwControl* parent, const char* name,
                                                                   const char* caption, const char* help) {
    auto* const graph = new TwGraphEditor(parent, TwString::Literal(name));
    graph->SetCaption(Translate(TwString::Literal(caption)), TwCaptionType::Small);
    graph->SetHelpText(Translate(TwString::Literal(help)));
    graph->minimalClientSize = {250, 150};
    graph->axisY = TwAxis::Percents(-100, 100, 50);
    graph->rangeY = {-1, 1};
    graph->hasLabelsX = false;
    return graph;
}

void TwSignalGeneratorEditorHarmonicsGenerator::Actualise() {
    for (TwControlValue* value : values_) value->Actualise();
    const double position = generator_.Read(generator_.samplePosition);
    if (std::exchange(position_, position) != position) sampleGraph_->Invalidate();
    log_->SetText(generator_.GetSampleAnalysisText());
    period_.SetSample(generator_.GetSampleAnalysis());
    std::shared_ptr<const TwAudioSample> sample = generator_.GetSample();
    if (sample != shownSample_) sample_.SetSample(shownSample_ = std::move(sample));
    if (IsOpen()) LoadMissingSample();
}

void TwSignalGeneratorEditorHarmonicsGenerator::ChooseFile() {
    tasks_.Start(ChooseSample(*this, Translate("Analyse audio file"),
                              [this](TwAudioSample sample, const TwString& path) {
                                  {
                                      const TwLockGuard guard(generator_.lock);
                                      generator_.sampleFilePath = path;
                                  }
                                  generator_.SetSample(std::move(sample));
                                  generator_.MixHarmonics();
                                  Actualise();
                                  PostNotify();
                              }));
}

/// Once for each file: it may be gone.
void TwSignalGeneratorEditorHarmonicsGenerator::LoadMissingSample() {
    const TwString path = generator_.Read(generator_.sampleFilePath);
    if (std::exchange(wantedFile_, path) == path || path.IsEmpty() || generator_.GetSample()) return;
    tasks_.Start(ReloadSample(*this, path, [this](TwAudioSample sample, const TwString& loaded) {
        if (generator_.Read(generator_.sampleFilePath) != loaded) return; // another preset has come
        generator_.SetSample(std::move(sample)); // the harmonics stay until something is changed
        Actualise();
    }));
}

void TwSignalGeneratorEditorHarmonicsGenerator::OnParameterChanged(const TwOnNotifyParams&) {
    const bool isAnalyzed = !generator_.GetSampleAnalysisText().IsEmpty(); // which takes its time
    isAnalyzed ? generator_.MixHarmonics() : generator_.GenerateHarmonics();
    PostNotify();
}

void TwSignalGeneratorEditorHarmonicsGenerator::OnPositionChanged(const TwOnNotifyParams&) {
    {
        const TwLockGuard guard(generator_.lock);
        generator_.samplePosition = position_;
    }
    generator_.GenerateHarmonics();
    PostNotify();
}

void TwSignalGeneratorEditorHarmonicsGenerator::DrawNewSeed() {
    {
        const TwLockGuard guard(generator_.lock);
        generator_.seed = ProgramRandom().Next();
    }
    OnParameterChanged({});
}
