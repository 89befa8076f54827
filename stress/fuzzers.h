#pragma once

#include "mutation.h"

#include <filesystem>

// What reads foreign data, each with many damaged inputs. What happens depends on the random numbers only.

/// Documents and resource bundles.
void fuzzDocuments(Random& random);
/// Sounds, and what else the host program reads.
void fuzzMediaFiles(Random& random);

// The same through the built plug-in.
void fuzzStates(const std::filesystem::path& plugin, Random& random);
void fuzzPresets(const std::filesystem::path& plugin, Random& random);
void fuzzPreferences(const std::filesystem::path& plugin, Random& random);
void fuzzMidi(const std::filesystem::path& plugin, Random& random);
void fuzzWindows(const std::filesystem::path& plugin, Random& random);
