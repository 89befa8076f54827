#include "values/definition.h"

#include "core/thread.h"
#include "io/xml.h"
#include "values/languages.h"
#include "values/number_kinds.h"

namespace {

using Value = std::unique_ptr<TwValue>;

template<class T> Value Make() { return std::make_unique<T>(); }

constexpr TwValueKind kinds[] = {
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
    {"language", MakeChoice<TwLanguages>},
    {"country", MakeChoice<TwCountries>},
    {"threadpriority", MakeChoice<TwVocabularyOf<TwThread::PriorityNames>>},
};

} // namespace

std::unique_ptr<TwValue> CreateValue(const TwXMLItem& element, std::span<const TwValueKind> more) {
    const TwString type = element.GetRequiredAttribute("type");
    for (const std::span<const TwValueKind> known : {std::span<const TwValueKind>(kinds), more})
        for (const TwValueKind& kind : known) {
            if (CompareNoCase(type, TwString::Literal(kind.type)) != 0) continue;
            Value value = kind.create();
            value->LoadDefinition(element);
            return value;
        }
    return nullptr;
}
