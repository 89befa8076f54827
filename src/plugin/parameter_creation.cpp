#include "plugin/parameter_creation.h"

#include "core/exception.h"
#include "dsp/curves/envelope.h"
#include "dsp/generator/adsr.h"
#include "dsp/generator/signal_generator.h"
#include "plugin/special_adapter.h"

#include <algorithm>

namespace {

void AddSpecial(TwParameterTable& table, TwPlugin& effect, TwSynchronizer& lock, TwPluginSpecial& special) {
    const TwSpecialAdapter::Place place{special.name, lock, &effect};
    const auto add = [&](std::unique_ptr<TwAutomationAdapter> adapter, uint32_t tag) {
        adapter->section = JoinWithDash(special.nameQualifier, special.nameDetail);
        adapter->tag = tag;
        if (!special.adapter) special.adapter = adapter.get();
        table.AddParameter(std::move(adapter));
    };
    using Generator = TwSignalGeneratorAdapter;
    switch (special.kind) {
    case TwPluginSpecial::Kind::SignalGenerator:
    case TwPluginSpecial::Kind::HarmonicsGenerator:
        for (const auto part :
             {Generator::Shape, Generator::StepSequencer, Generator::StepShapes, Generator::Transformations,
              Generator::ShapeHarmonics, Generator::Harmonics}) {
            if (part == Generator::Harmonics && special.kind == TwPluginSpecial::Kind::SignalGenerator) break;
            // Parts that came later stand behind what older hosts had counted.
            add(std::make_unique<Generator>(part, *static_cast<TwSignalGenerator*>(special.value), place),
                part == Generator::Shape ? special.tag : std::max(special.tag, 78u));
        }
        break;
    case TwPluginSpecial::Kind::ADSR:
        add(std::make_unique<TwADSRAdapter>(*static_cast<TwADSR*>(special.value), place), special.tag);
        break;
    case TwPluginSpecial::Kind::Envelope:
        add(std::make_unique<TwEnvelopeAdapter>(*static_cast<TwEnvelope*>(special.value), place),
            special.tag);
        break;
    }
}

} // namespace

void CreateEffectParameterAdapters(TwParameterTable& table, TwPlugin& effect, TwSynchronizer& lock) {
    effect.lock = &lock;
    TwString group;
    for (int i = 0; i < effect.info.parameterCount; ++i) {
        const TwPluginParameter& record = effect.info.parameters[i];
        using Type = TwPluginParameter::Type;
        if (record.endsGroup) group.Clear();
        if (!record.hasAdapter || record.type == Type::None || record.type == Type::Text) continue;
        if (record.type == Type::Group) group = record.name;
        if (record.type == Type::Group && !record.groupSwitch) continue;
        auto adapter = std::make_unique<TwEffectParameterAdapter>(effect, i);
        adapter->group = group;
        table.AddParameter(std::move(adapter));
    }
    for (int i = 0; i < effect.info.specialCount; ++i)
        AddSpecial(table, effect, lock, effect.info.specials[i]);
}

TwParameterAdapter* CreateCustomParameterAdapter(TwParameterTable& table, TwPluginParameter& record,
                                                 const TwString& prefix, uint32_t tag) {
    switch (record.type) {
    case TwPluginParameter::Type::Float:
    case TwPluginParameter::Type::Int:
    case TwPluginParameter::Type::Enum:
    case TwPluginParameter::Type::Bool: break;
    default: return nullptr;
    }
    auto adapter = std::make_unique<TwFrameParameterAdapter>(record);
    adapter->prefix = prefix;
    adapter->tag = tag;
    TwParameterAdapter* created = adapter.get();
    table.AddParameter(std::move(adapter));
    return created;
}
