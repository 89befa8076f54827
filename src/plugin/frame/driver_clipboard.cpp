#include "plugin/frame/driver_clipboard.h"

namespace {

void Store(TwLFO& modulator, const TwStoreContext& context) {
    if (!context.saving) {
        modulator.RestoreTargets(); // what the old ones have moved gets its own value back
        TwModulationTarget::RemoveBackups(*context.item);
    }
    modulator.Store(context, true);
}
void Store(TwMultiParameter& multiParameter, const TwStoreContext& context) { multiParameter.Store(context); }

template<class Driver> void Copy(TwFrame& frame, Driver& driver, TwXMLItem& copy) {
    const TwFrame::SettingsAccess access(frame, TwFrame::SettingsAccess::Reading);
    Store(driver, {true, &copy});
}

template<class Driver> bool Paste(TwFrame& frame, Driver& driver, TwXMLItem& copy) {
    const TwFrame::SettingsAccess access(frame, TwFrame::SettingsAccess::Editing);
    const TwAudioPlugin::Replacement replacement(frame); // no block shall play half of it, or wait
    const TwPresetTarget target{[&](TwXMLItem& item) {
                                    Store(driver, {true, &item});
                                },
                                [&](TwXMLItem& item) {
                                    Store(driver, {false, &item});
                                    return true;
                                }};
    return target.LoadOrRestore(copy);
}

} // namespace

void CopyDriver(TwFrame& frame, TwLFO& modulator, TwXMLItem& copy) { Copy(frame, modulator, copy); }
bool PasteDriver(TwFrame& frame, TwLFO& modulator, TwXMLItem& copy) { return Paste(frame, modulator, copy); }
void CopyDriver(TwFrame& frame, TwMultiParameter& multiParameter, TwXMLItem& copy) {
    Copy(frame, multiParameter, copy);
    copy.RemoveAttribute("SwitchPosition"); // pasting sets nothing in motion
}
bool PasteDriver(TwFrame& frame, TwMultiParameter& multiParameter, TwXMLItem& copy) {
    return Paste(frame, multiParameter, copy);
}
