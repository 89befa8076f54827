#pragma once

#include "plugin/frame/frame.h"

// One modulator or multiparameter with all its settings, as the clipboard carries it. Pasting is all or
// nothing: what cannot be read is thrown and leaves the old settings. False when there is nothing in `copy`.

void CopyDriver(TwFrame& frame, TwLFO& modulator, TwXMLItem& copy);
bool PasteDriver(TwFrame& frame, TwLFO& modulator, TwXMLItem& copy);
void CopyDriver(TwFrame& frame, TwMultiParameter& multiParameter, TwXMLItem& copy);
bool PasteDriver(TwFrame& frame, TwMultiParameter& multiParameter, TwXMLItem& copy);
