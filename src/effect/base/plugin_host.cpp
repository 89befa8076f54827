#include "effect/base/plugin_host.h"

std::unique_ptr<TwAudioEffectPluginHost> LoadPlugin(const TwString& name, TwPluginInterface interface) {
    if (!interface) return nullptr;
    std::unique_ptr<TwAudioEffectPluginHost> host(new TwAudioEffectPluginHost(interface));
    const TwPlugin::HostCallback callback = [](void* context, int64_t code, TwCallArgs* args) {
        return static_cast<TwAudioEffectPluginHost*>(context)->OnPluginCallback(code, args);
    };
    TwCallArgs args;
    args.Set(0, host.get());
    args.Set(1, reinterpret_cast<void*>(callback));
    host->instance_ = reinterpret_cast<void*>(interface(nullptr, TwPluginCommand::SetHost, &args));
    if (!host->instance_) return nullptr;

    host->info = reinterpret_cast<TwPluginInfo*>(host->Call(TwPluginCommand::GetInfo));
    if (!host->info) return nullptr;
    host->Call(TwPluginCommand::Initialize);
    host->name = name;
    return host;
}

TwAudioEffectPluginHost::~TwAudioEffectPluginHost() {
    if (instance_) Call(TwPluginCommand::Delete);
}

int64_t TwAudioEffectPluginHost::OnPluginCallback(int64_t code, TwCallArgs* args) {
    switch (code) {
    case TwPluginReport::SettingsChanged:
        if (onSettingsChanged) onSettingsChanged();
        return 0;
    case TwPluginReport::ParameterChanged:
        if (onParameterChanged) onParameterChanged(args->GetInt(0));
        return 0;
    case TwPluginReport::TemporaryRemoved:
    case TwPluginReport::TemporaryReplaced:
        if (!onTemporaryReplaced) return 0;
        onTemporaryReplaced(code == TwPluginReport::TemporaryRemoved
                                ? nullptr
                                : *args->Get<std::shared_ptr<TwTemporaryParameters>>(0));
        return 1;
    default: return code < 1 || code > TwPluginReport::Reserved7 ? -1 : 0;
    }
}
