#include "plugin/modulation/driver_edit.h"

#include <algorithm>
#include <cmath>

TwDriverEdit::Copy TwDriverEdit::Read() {
    Copy copy;
    {
        const TwModulationDriver::Access access(driver_);
        copy.revision = driver_.GetRevision();
        copy.targets.reserve(driver_.targets.size());
        for (const TwModulationTarget& target : driver_.targets) copy.targets.push_back({target, {}, {}, {}});
    }
    // Texts take several times as long, and no block shall wait for them.
    TwAudioPlugin& plugin = driver_.GetPlugin();
    for (TwTargetCopy& target : copy.targets) {
        const int parameter = target.parameter;
        target.name =
            target.parameterName.IsEmpty() ? plugin.GetParameterID(parameter) : target.parameterName;
        target.valueText = plugin.GetParameterValueNameFrom01(parameter, target.range.value);
        target.maxValueText = plugin.GetParameterValueNameFrom01(parameter, target.range.maxValue);
    }
    return copy;
}

template<class F> bool TwDriverEdit::Change(uint32_t revision, int target, const F& change) {
    const TwModulationDriver::Access access(driver_);
    if (revision != driver_.GetRevision() || target < 0 || target >= std::ssize(driver_.targets))
        return false;
    change(driver_.targets[target]);
    return true;
}

bool TwDriverEdit::Set(uint32_t revision, int target, Field field, double value) {
    if (std::isnan(value)) return false;
    const bool on = value != 0;
    const bool changed = Change(revision, target, [&](TwModulationTarget& it) {
        switch (field) {
        case Value:
        case MaxValue:
        case Range: it.range[field] = std::clamp(value, 0.0, 1.0); break;
        case RangeMode:
            it.rangeMode = TwRangeMode(std::clamp(value, 0.0, double(TwRangeMode::Interval)));
            break;
        case Enabled: driver_.EnableTarget(target, on); break;
        case Invert: it.invert = on; break;
        case UseFirstRange: it.useFirstRange = on; break;
        case ShapeEnabled: it.shapeEnabled = on; break;
        case Interpolate: it.interpolate = on; break;
        }
    });
    if (changed && field <= Range && target < TwModulationDriver::HostTargets)
        if (TwAutomationAdapter* adapter = driver_.hostRanges[target][field].adapter)
            adapter->Touch([] {}); // it has changed above, under the lock
    return changed;
}

bool TwDriverEdit::SetBank(uint32_t revision, int target, int bank, double value) {
    if (bank < 0 || bank >= TwModulationTarget::MaxBanks || std::isnan(value)) return false;
    return Change(revision, target,
                  [&](TwModulationTarget& it) { it.banks[bank] = float(std::clamp(value, 0.0, 1.0)); });
}

bool TwDriverEdit::SetShape(uint32_t revision, int target, const TwEnvelope& shape) {
    // Built before and destroyed after the audio thread has to wait.
    TwEnvelope points = shape;
    TwEnvelopeComputer curve;
    curve.Build(points);
    return Change(revision, target, [&](TwModulationTarget& it) {
        std::swap(it.shape, points);
        std::swap(it.curve, curve);
    });
}

bool TwDriverEdit::Choose(uint32_t revision, int target, int parameter) {
    return Change(revision, target, [&](TwModulationTarget&) { driver_.ChooseParameter(target, parameter); });
}

bool TwDriverEdit::Add(uint32_t revision, int after, int parameter) {
    TwModulationTarget fresh;
    fresh.parameter = parameter;
    fresh.parameterName = driver_.GetPlugin().GetParameterID(parameter);
    return Change(revision, after,
                  [&](TwModulationTarget&) { driver_.InsertTarget(after + 1, std::move(fresh)); });
}

bool TwDriverEdit::Delete(uint32_t revision, int target) {
    return Change(revision, target, [&](TwModulationTarget&) { driver_.DeleteTarget(target); });
}
