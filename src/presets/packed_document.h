#pragma once

#include "io/xml.h"

/// Reads a document that is compressed in a stream and that may come from anybody. Throws when it is damaged,
/// or when it would take far more memory than presets need: a few bytes can expand to gigabytes.
void LoadPackedDocument(TwStream& source, TwXMLItem& document);
