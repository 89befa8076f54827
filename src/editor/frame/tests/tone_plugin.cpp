#include "tone_plugin.h"

#include "hosts/common/create_plugin.h"
#include "plugin/frame/preferences.h"
#include "tone_effect.h"

const TwProductInfo ProductInfo{.name = "Tone",
                                .vendor = "Tests",
                                .url = "https://tests.example",
                                .email = "tone@tests.example",
                                .category = "Fx|EQ",
                                .vst2ID = 0x546F6E65,
                                .vst3ID = {'T', 'o', 'n', 'e', 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12}};

std::unique_ptr<TwFrame> MakeTonePlugin() {
    auto plugin = std::make_unique<TwFrame>("Tone", CallPluginInterface<ToneEffect>);
    plugin->defaultEditorMode = TwPreferences::Knobs;
    plugin->Initialize();
    return plugin;
}

std::unique_ptr<TwAudioPlugin> CreatePluginObject() { return MakeTonePlugin(); }
