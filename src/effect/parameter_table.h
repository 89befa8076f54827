#pragma once

class TwPluginParameter;

/// Fills the vocoder's table of parameters.
void SetUpOmbrelParameters(TwPluginParameter* parameters);
