#pragma once

#include "values/signal_shapes.h"

/// The samples of the built-in shapes, whose names are in values/signal_shapes.h. They are computed when the
/// first generator is made.
class TwShapeLibrary {
public:
    static constexpr int ShapeLength = 8192, StepLength = 1024;
    enum Position { Triangle = 1, Sine = 5, Rectangle = 11 };

    /// One period of `ShapeLength` samples.
    static const float* GetShape(int index) { return Get().shapes_[index]; }
    /// `StepLength` samples from 0 to 1.
    static const float* GetStep(int index) { return Get().steps_[index]; }

private:
    TwShapeLibrary();
    static const TwShapeLibrary& Get();

    float shapes_[SignalShapeCount][ShapeLength];
    float steps_[StepShapeCount][StepLength];
};
