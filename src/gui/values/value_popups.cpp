#include "gui/values/value_control.h"
void TwControlValue::ShowEntryWindow(bool) {}
void TwControlValue::ShowValueMenu() {}
