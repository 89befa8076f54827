#pragma once

#include "values/enum.h"

/// Documents name languages and countries like this, whatever the user's language. The first one is that of
/// the system.
extern const TwVocabulary TwLanguages, TwCountries;
