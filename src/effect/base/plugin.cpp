#include "effect/base/plugin.h"

#include "core/random.h"
#include "io/store.h"

#include <cmath>

int64_t TwPlugin::Command(int64_t command, TwCallArgs* args) {
    switch (command) {
    case 0:
        return reinterpret_cast<intptr_t>(
            SetHost(args->Get<void>(0), reinterpret_cast<HostCallback>(args->Get<void>(1))));
    case 1: {
        TwLockGuard untilNobodyUsesIt(lock);
    }
        delete this;
        return 0;
    case 2: return reinterpret_cast<intptr_t>(&info);
    case 3: Initialize(); return 0;
    case 4: {
        const int index = args->GetInt(0);
        ParameterChanged(index);
        if (index < 0 || index >= info.parameterCount || info.parameters[index].replans) Update();
        return 0;
    }
    case 5: CreateEditor(args->Get<void>(0)); return 0;
    case 6: DestroyEditor(args->Get<void>(0)); return 0;
    case 11: return SaveSettings(*args->Get<TwXMLItem>(0));
    case 12: return LoadSettings(*args->Get<TwXMLItem>(0));
    case 13: return 0;
    case 15: return Randomize(*args->Get<double>(0));
    default: return -1;
    }
}

TwPlugin* TwPlugin::SetHost(void* context, HostCallback callback) {
    hostContext_ = context;
    hostCallback_ = callback;
    return this;
}

void TwPlugin::ResetParameterSmoothing() {
    for (int i = 0; i < info.parameterCount; ++i) info.parameters[i].smoothedValue = info.parameters[i].value;
}

void TwPlugin::ParameterChanged(int) {}
void TwPlugin::CreateEditor(void*) {}
void TwPlugin::DestroyEditor(void*) {}
void TwPlugin::Store(const TwStoreContext&) {}

bool TwPlugin::SaveSettings(TwXMLItem& item) {
    for (int i = 0; i < info.parameterCount; ++i) info.parameters[i].Save(item, false);
    Store(TwStoreContext(true, &item));
    return false;
}

bool TwPlugin::LoadSettings(TwXMLItem& item) {
    for (int i = 0; i < info.parameterCount; ++i) info.parameters[i].Load(item, false);
    try {
        TwLockGuard guard(lock);
        Store(TwStoreContext(false, &item));
    } catch (...) {
        FinishLoading();
        throw;
    }
    FinishLoading();
    return false;
}

void TwPlugin::FinishLoading() {
    AfterLoading();
    Update();
    ResetParameterSmoothing();
}

int TwPlugin::FindGroupEnd(int first) const {
    int end = first + 1;
    while (end < info.parameterCount && info.parameters[end].type != TwPluginParameter::Type::Group) ++end;
    return end;
}

void TwPlugin::SaveParameterGroup(int first, TwXMLItem& item) {
    for (int i = first, end = FindGroupEnd(first); i < end; ++i) info.parameters[i].Save(item, true);
}

void TwPlugin::LoadParameterGroup(int first, TwXMLItem& item) {
    for (int i = first, end = FindGroupEnd(first); i < end; ++i) info.parameters[i].Load(item, true);
    FinishLoading();
    TwCallArgs none;
    if (hostCallback_) hostCallback_(hostContext_, 2, &none);
}

int TwPlugin::Randomize(double amount) {
    for (int i = 0; i < info.parameterCount; ++i) info.parameters[i].Randomize(amount);
    if (std::fabs(amount - 1.0) < 1e-50) RandomizeFromPresets();
    Update();
    return 0;
}

void TwPlugin::RandomizeFromPresets() {
    for (int i = 0; i < info.specialCount; ++i) {
        const TwPluginSpecial& special = info.specials[i];
        // One draw for each, whether it is used or not: what is randomized next depends on it.
        const uint32_t draw = SharedRandom().Next() >> 16;
        if (special.randomize && draw % special.period == 0) special.randomize(special.value);
    }
}

void TwPlugin::CallHostWithIndex(int index) {
    TwCallArgs args;
    args.SetInt(0, index);
    if (hostCallback_) hostCallback_(hostContext_, 3, &args);
}

int64_t TwAudioEffectPlugin::Command(int64_t command, TwCallArgs* args) {
    switch (command) {
    case 100: {
        const int result = SetFormat(args->GetInt(0), *args->Get<double>(1));
        Update();
        ResetParameterSmoothing();
        return result;
    }
    case 101:
        Process(*args->Get<TwProcessingContext>(0), args->Get<const float* const>(1),
                args->Get<float* const>(2), args->GetInt(3));
        return 0;
    case 102: return 1;
    case 103: return GetLatency();
    case 104: return 0;
    case 105: return GetTailSize();
    case 106: ProcessUpdate(); return 0;
    case 107: InitProcessingGUI(); return 0;
    default: return TwPlugin::Command(command, args);
    }
}
