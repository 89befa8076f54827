#pragma once

/// Lets windows that are described in XML have signal generator editors. Call it before they are loaded.
void AddSignalElements();
