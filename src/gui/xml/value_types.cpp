#include "core/thread.h"
#include "gui/controls/check_box.h"
#include "gui/core/window.h"
#include "gui/xml/loader.h"
#include "values/enum.h"
#include "values/languages.h"
#include "values/list_value.h"
#include "values/number_kinds.h"

namespace {

constexpr const char* HorizontalNames[] = {"Left", "Center", "Right"};
constexpr const char* VerticalNames[] = {"Top", "Center", "Bottom"};
constexpr const auto& PriorityNames = TwThread::PriorityNames;
constexpr const auto& StateNames = TwCheckBox::StateNames;

template<class T> std::unique_ptr<TwValue> Make() { return std::make_unique<T>(); }
template<const TwVocabulary& Vocabulary> std::unique_ptr<TwValue> MakeEnum() {
    return std::make_unique<TwValueEnum>(Vocabulary);
}

constexpr struct {
    const char* name;
    std::unique_ptr<TwValue> (*make)();
} Types[] = {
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
    {"stdicon", MakeEnum<TwVocabularyOf<TwStdIconNames>>},
    {"stdbitmap", MakeEnum<TwVocabularyOf<TwStdBitmapNames>>},
    {"stdcursor", MakeEnum<TwVocabularyOf<TwStdCursorNames>>},
    {"stdfont", MakeEnum<TwVocabularyOf<TwStdFontNames>>},
    {"stdcolor", MakeEnum<TwVocabularyOf<TwStdColorNames>>},
    {"horizontalobjectlayout", MakeEnum<TwVocabularyOf<HorizontalNames>>},
    {"verticalobjectlayout", MakeEnum<TwVocabularyOf<VerticalNames>>},
    {"language", MakeEnum<TwLanguages>},
    {"country", MakeEnum<TwCountries>},
    {"threadpriority", MakeEnum<TwVocabularyOf<PriorityNames>>},
    {"controltype", MakeEnum<TwVocabularyOf<TwControlTypeNames>>},
    {"captiontype", MakeEnum<TwVocabularyOf<TwCaptionTypeNames>>},
    {"modalvalue", MakeEnum<TwVocabularyOf<TwModalValueNames>>},
    {"checkboxstate", MakeEnum<TwVocabularyOf<StateNames>>},
};

} // namespace

std::unique_ptr<TwValue> CreateValueFromXml(const TwXMLItem& element) {
    const TwString type = element.GetRequiredAttribute("type");
    for (const auto& [name, make] : Types) {
        if (CompareNoCase(TwString::Literal(name), type) != 0) continue;
        std::unique_ptr<TwValue> value = make();
        value->LoadDefinition(element);
        return value;
    }
    return nullptr;
}
