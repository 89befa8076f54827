#include "values/definition.h"

#include "io/xml.h"
#include "values/list_value.h"
#include "values/number_kinds.h"

namespace {

using Value = std::unique_ptr<TwValue>;

template<class T> Value Make() { return std::make_unique<T>(); }
template<const TwVocabulary& Vocabulary> Value MakeEnum() {
    return std::make_unique<TwValueEnum>(Vocabulary);
}

constexpr struct {
    const char* type;
    Value (*create)();
} kinds[] = {
    {"int", Make<TwValueNumber<int32_t>>},
    {"int32", Make<TwValueNumber<int32_t>>},
    {"int64", Make<TwValueNumber<int64_t>>},
    {"int16", Make<TwValueNumber<int16_t>>},
    {"float", Make<TwValueNumber<float>>},
    {"double", Make<TwValueNumber<double>>},
    {"stepdouble", Make<TwValueStepDouble>},
    {"percents", Make<TwValuePercents>},
    {"signalgeneratorshape", Make<TwValueSignalGeneratorShape>},
    {"frequency", Make<TwValueFrequency>},
    {"frequencylog", Make<TwValueFrequencyLog>},
    {"frequencylinear", Make<TwValueFrequencyLinear>},
    {"volume", Make<TwValueVolume>},
    {"panorama", Make<TwValuePan>},
    {"pitch", Make<TwValuePitch>},
    {"timems", Make<TwValueTimeMS>},
    {"stdicon", MakeEnum<TwVocabularies::StdIcon>},
    {"stdbitmap", MakeEnum<TwVocabularies::StdBitmap>},
    {"stdcursor", MakeEnum<TwVocabularies::StdCursor>},
    {"stdfont", MakeEnum<TwVocabularies::StdFont>},
    {"stdcolor", MakeEnum<TwVocabularies::StdColor>},
    {"horizontalobjectlayout", MakeEnum<TwVocabularies::HorizontalObjectLayout>},
    {"verticalobjectlayout", MakeEnum<TwVocabularies::VerticalObjectLayout>},
    {"language", MakeEnum<TwVocabularies::Language>},
    {"country", MakeEnum<TwVocabularies::Country>},
    {"threadpriority", MakeEnum<TwVocabularies::ThreadPriority>},
    {"controltype", MakeEnum<TwVocabularies::ControlType>},
    {"captiontype", MakeEnum<TwVocabularies::CaptionType>},
    {"modalvalue", MakeEnum<TwVocabularies::ModalValue>},
    {"checkboxstate", MakeEnum<TwVocabularies::CheckBoxState>},
};

} // namespace

std::unique_ptr<TwValue> CreateValue(const TwXMLItem& element) {
    const TwString type = element.GetRequiredAttribute("type");
    for (const auto& kind : kinds) {
        if (CompareNoCase(type, TwString::Literal(kind.type)) != 0) continue;
        Value value = kind.create();
        value->LoadDefinition(element);
        return value;
    }
    return nullptr;
}
