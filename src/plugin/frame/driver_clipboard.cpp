#include "plugin/frame/driver_clipboard.h"

template<class Driver> void CopyDriver(TwFrame& frame, Driver& driver, TwXMLItem& copy) {
    const TwFrame::SettingsAccess access(frame, TwFrame::SettingsAccess::Reading);
    const TwAudioPlugin::Replacement replacement(frame); // no block shall move anything meanwhile
    driver.RestoreModulated();
    driver.Store({true, &copy});
    copy.RemoveAttribute("SwitchPosition"); // pasting sets nothing in motion
}

template<class Driver> bool PasteDriver(TwFrame& frame, Driver& driver, TwXMLItem& copy) {
    const TwFrame::SettingsAccess access(frame, TwFrame::SettingsAccess::Editing);
    const TwAudioPlugin::Replacement replacement(frame); // no block shall play half of it, or wait
    driver.RestoreModulated();
    const TwPresetTarget target{[&](TwXMLItem& item) {
                                    driver.Store({true, &item});
                                },
                                [&](TwXMLItem& item) {
                                    TwModulationTarget::RemoveBackups(item);
                                    driver.Store({false, &item});
                                    return true;
                                }};
    return target.LoadOrRestore(copy);
}

template void CopyDriver(TwFrame&, TwLFO&, TwXMLItem&);
template bool PasteDriver(TwFrame&, TwLFO&, TwXMLItem&);
template void CopyDriver(TwFrame&, TwMultiParameter&, TwXMLItem&);
template bool PasteDriver(TwFrame&, TwMultiParameter&, TwXMLItem&);
