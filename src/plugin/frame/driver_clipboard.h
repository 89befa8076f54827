#pragma once

#include "plugin/frame/frame.h"

// One modulator or multiparameter with all its settings, as the clipboard carries it. Pasting is all or
// nothing: what cannot be read is thrown and leaves the old settings. False when there is nothing in `copy`.

template<class Driver> void CopyDriver(TwFrame& frame, Driver& driver, TwXMLItem& copy);
template<class Driver> bool PasteDriver(TwFrame& frame, Driver& driver, TwXMLItem& copy);
