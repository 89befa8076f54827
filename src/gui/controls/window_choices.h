#pragma once

#include "values/definition.h"

/// The choices that windows are made of, for `CreateValue`: icons, fonts, looks, alignments and the like.
extern const std::span<const TwValueKind> TwWindowChoices;
