#pragma once

class TwResourceSolution;

/// Loads the resources that are part of the program. Never throws.
void TwLoadGlobalResources(TwResourceSolution& resources) noexcept;
