#include "plugin/modulation/driver.h"

#include "io/store.h"
#include "plugin/parameter_creation.h"

#include <algorithm>
#include <utility>

static constexpr const char* RangeNames[3] = {"Value", "MaxValue", "Range"};

TwString TwModulationDriver::ValueText::Format(double value) const {
    const Access access(driver_);
    if (asking_) return PercentParameterText.Format(value);
    const Busy busy(asking_);
    return driver_.host_.plugin.GetParameterValueNameFrom01(driver_.targets[0].parameter, value);
}

std::optional<double> TwModulationDriver::ValueText::Parse(const TwString& text) const {
    const Access access(driver_);
    if (asking_) return PercentParameterText.Parse(text);
    const Busy busy(asking_);
    return driver_.host_.plugin.ParseParameterValueName(driver_.targets[0].parameter, text);
}

TwModulationDriver::TwModulationDriver(TwModulationHost& host) : targets(1), host_(host), valueText_(*this) {
    targets[0].enabled = false;
    for (int k = 0; k < HostTargets; ++k)
        for (int i = 0; i < 3; ++i) {
            TwPluginParameter& record = hostRanges[k][i];
            record.type = TwPluginParameter::Type::Float;
            record.name = TwString::Literal(RangeNames[i]);
            if (k > 0) record.name = "Parameter " + TwString::FromInt32(k + 1) + " " + record.name;
            record.text = k == 0 && i < 2 ? &valueText_ : &PercentParameterText;
            record.defaultValue = copiedRanges_[k][i] = TwTargetRange()[i];
            record.value = record.defaultValue;
        }
}

void TwModulationDriver::CreateRangeAdapters(const TwString& prefix) {
    for (int k = 1; k < HostTargets; ++k)
        for (TwPluginParameter& record : hostRanges[k])
            CreateCustomParameterAdapter(host_.plugin, record, prefix, 71);
}

void TwModulationDriver::UpdateItemRanges() {
    const int count = std::min<int>(HostTargets, static_cast<int>(targets.size()));
    for (int k = 0; k < count; ++k)
        for (int i = 0; i < 3; ++i) {
            const double value = hostRanges[k][i].Current();
            if (value == copiedRanges_[k][i]) continue;
            copiedRanges_[k][i] = targets[k].range[i] = value;
            host_.plugin.ui.Refresh(TwUILink::ModulatorEditors | TwUILink::MultiParameterEditors);
        }
}

void TwModulationDriver::ShowFirstRange() {
    for (int i = 0; i < 3; ++i) {
        hostRanges[0][i].value = copiedRanges_[0][i] = targets[0].range[i];
        hostRanges[0][i].interpolating = false;
    }
}

void TwModulationDriver::RefreshEditors() {
    host_.plugin.ui.Refresh(TwUILink::ModulatorButtons | TwUILink::MultiParameterControls |
                            TwUILink::ModulatorEditors | TwUILink::MultiParameterEditors);
}

void TwModulationDriver::MoveTargets(double x, bool keepValues) {
    for (TwModulationTarget& target : targets) {
        if (!target.enabled) continue;
        if (keepValues && target.backup < 0.0) target.backup = host_.plugin.GetParameter(target.parameter);
        host_.Move(target.parameter, target.Map(x, targets[0]));
    }
}

void TwModulationDriver::GiveBack(TwModulationTarget& target) {
    if (target.backup >= 0.0) host_.plugin.SetParameter(target.parameter, target.backup);
    target.backup = -1.0;
}

void TwModulationDriver::InsertTarget(int index, TwModulationTarget target) {
    const Access access(*this);
    index = std::clamp(index, 1, static_cast<int>(targets.size()));
    targets.insert(targets.begin() + index, std::move(target));
}

void TwModulationDriver::DeleteTarget(int index) {
    const Access access(*this);
    if (index < 0 || index >= static_cast<int>(targets.size())) ThrowIndexOutOfRange();
    GiveBack(targets[index]);
    if (targets.size() == 1)
        targets[0].enabled = false;
    else
        targets.erase(targets.begin() + index);
    if (index == 0) ShowFirstRange();
}

void TwModulationDriver::RemoveInvalidTargets() {
    const Access access(*this);
    for (auto target = targets.begin(); target != targets.end();) {
        target->parameter = host_.plugin.FindParameterIndex(target->parameterName);
        if (target->parameter >= 0) {
            ++target;
        } else if (targets.size() > 1) {
            target = targets.erase(target);
        } else {
            target->parameter = 0;
            target->parameterName = host_.plugin.GetParameterID(0);
            target->enabled = false;
        }
    }
    ShowFirstRange();
}

void TwModulationDriver::ResetTargets() {
    const Access access(*this);
    targets.resize(1);
    targets[0].enabled = false;
    targets[0].backup = -1.0;
    learning_ = false;
}

void TwModulationDriver::SetTargets(std::vector<TwModulationTarget> replacement) {
    const Access access(*this);
    targets.swap(replacement);
    ShowFirstRange();
}

void TwModulationDriver::StartLearn(bool clear) {
    {
        const Access access(*this);
        if (clear) {
            for (size_t i = 1; i < targets.size(); ++i) GiveBack(targets[i]);
            targets.resize(1);
        }
        for (TwModulationTarget& target : targets) {
            target.learnedMinimum = target.learnedMaximum = -1.0;
            target.placeholder = clear || target.parameterName.IsEmpty();
        }
        learning_ = true;
    }
    RefreshEditors();
}

void TwModulationDriver::Record(int parameter, double value) {
    if (!learning_) return;
    const auto find = [&] {
        return std::find_if(targets.begin(), targets.end(),
                            [&](const TwModulationTarget& target) { return target.parameter == parameter; });
    };
    const auto record = [&](TwModulationTarget& target) {
        if (target.parameterName.IsEmpty()) target.parameterName = host_.plugin.GetParameterID(parameter);
        target.Record(value);
        target.backup = -1.0; // the user has given it a value of its own
        if (&target == &targets[0]) ShowFirstRange();
    };
    {
        const Access access(*this);
        if (const auto found = find(); found != targets.end()) return record(*found);
    }
    // Built before the audio thread has to wait for it.
    TwModulationTarget fresh;
    fresh.parameter = parameter;
    fresh.parameterName = host_.plugin.GetParameterID(parameter);
    const Access access(*this);
    if (const auto found = find(); found != targets.end()) return record(*found);
    record(targets.emplace_back(std::move(fresh)));
}

void TwModulationDriver::FinishLearn() {
    {
        const Access access(*this);
        learning_ = false;
        for (auto target = targets.begin(); target != targets.end();) {
            const bool stays = target->WasMoved() ||
                               (!target->placeholder &&
                                (!target->WasRecorded() || target->range.value != target->range.maxValue));
            if (stays) {
                if (target->WasRecorded()) target->enabled = true;
                ++target;
            } else if (targets.size() > 1) {
                target = targets.erase(target);
            } else {
                target->enabled = false;
                break;
            }
        }
        ShowFirstRange();
    }
    RefreshEditors();
}

std::unique_ptr<TwException> TwModulationDriver::StoreTargets(const TwStoreContext& context,
                                                              const TwModulationTarget::Form& form) {
    TwAudioPlugin& plugin = host_.plugin;
    std::unique_ptr<TwException> failure;
    std::vector<TwModulationTarget> stored;
    {
        // A copy, so that no block waits while it is written.
        const Access access(*this);
        stored = targets;
    }
    if (context.saving) {
        for (TwModulationTarget& target : stored)
            target.Store({true, context.item->AddSubItem("Parameter")}, plugin, form);
        return failure;
    }

    const auto load = [&](TwModulationTarget& target, TwXMLItem* item) {
        try {
            target.Store({false, item}, plugin, form);
        } catch (const TwException& e) {
            target.enabled = false; // half of it would move the parameter anywhere
            if (!failure) failure = std::make_unique<TwException>(e);
        }
    };
    stored.resize(1);
    if (context.item->GetSubItem("Parameter")) {
        stored.clear();
        for (TwXMLItemIterator i(context.item, "Parameter"); i.Next();)
            load(stored.emplace_back(), i.GetItem());
    } else {
        load(stored[0], context.item);
    }
    SetTargets(std::move(stored));
    return failure;
}
