#include "plugin/frame/driver_clipboard.h"

namespace {

void Store(TwLFO& modulator, const TwStoreContext& context) {
    if (!context.saving) TwModulationTarget::RemoveBackups(*context.item);
    modulator.Store(context, true);
}
void Store(TwMultiParameter& multiParameter, const TwStoreContext& context) { multiParameter.Store(context); }

} // namespace

template<class Driver> void CopyDriver(TwFrame& frame, Driver& driver, TwXMLItem& copy) {
    const TwFrame::SettingsAccess access(frame, TwFrame::SettingsAccess::Reading);
    const TwAudioPlugin::Replacement replacement(frame); // no block shall move anything meanwhile
    driver.RestoreModulated();
    Store(driver, {true, &copy});
    copy.RemoveAttribute("SwitchPosition"); // pasting sets nothing in motion
}

template<class Driver> bool PasteDriver(TwFrame& frame, Driver& driver, TwXMLItem& copy) {
    const TwFrame::SettingsAccess access(frame, TwFrame::SettingsAccess::Editing);
    const TwAudioPlugin::Replacement replacement(frame); // no block shall play half of it, or wait
    driver.RestoreModulated();
    const TwPresetTarget target{[&](TwXMLItem& item) {
                                    Store(driver, {true, &item});
                                },
                                [&](TwXMLItem& item) {
                                    Store(driver, {false, &item});
                                    return true;
                                }};
    return target.LoadOrRestore(copy);
}

template void CopyDriver(TwFrame&, TwLFO&, TwXMLItem&);
template bool PasteDriver(TwFrame&, TwLFO&, TwXMLItem&);
template void CopyDriver(TwFrame&, TwMultiParameter&, TwXMLItem&);
template bool PasteDriver(TwFrame&, TwMultiParameter&, TwXMLItem&);
