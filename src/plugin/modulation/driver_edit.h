#pragma once

#include "plugin/modulation/driver.h"

/// A target as an editor shows it.
struct TwTargetCopy : TwModulationTarget {
    TwString name;                    // of a target that nobody has chosen yet, that of the first parameter
    TwString valueText, maxValueText; // as the parameter shows them
};

/// What an editor does with the targets of a driver. It works on a copy, since presets, hosts and learning
/// replace the targets at any moment and on any thread:
///
///     copy = edit.Read();
///     if (!edit.Set(copy.revision, target, TwDriverEdit::Value, 0.5)) copy = edit.Read();
///
/// A change is made for the targets of one revision. False means that there are others by now, or that there
/// is no such target, and then nothing has changed. So a question that is answered late does no harm.
///
/// For threads that may wait. No lock of the plug-in may be held: the host hears of the changes.
class TwDriverEdit {
public:
    explicit TwDriverEdit(TwModulationDriver& driver) : driver_(driver) {}

    struct Copy {
        uint32_t revision = 0;
        std::vector<TwTargetCopy> targets;
    };
    Copy Read();

    enum Field {
        Value, // in the order of `TwTargetRange`
        MaxValue,
        Range,
        RangeMode,
        Enabled,
        Invert,
        UseFirstRange,
        ShapeEnabled,
        Interpolate
    };
    /// Numbers are limited to what the field can hold. A target that is switched off gives its parameter
    /// back.
    bool Set(uint32_t revision, int target, Field field, double value);
    bool SetBank(uint32_t revision, int target, int bank, double value);
    bool SetShape(uint32_t revision, int target, const TwEnvelope& shape);

    // These lead to another revision.
    bool Choose(uint32_t revision, int target, int parameter);
    bool Add(uint32_t revision, int after, int parameter);
    bool Delete(uint32_t revision, int target);

private:
    template<class F> bool Change(uint32_t revision, int target, const F& change);

    TwModulationDriver& driver_;
};
