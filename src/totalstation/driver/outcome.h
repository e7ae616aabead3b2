#pragma once

#include "totalstation/models/modelids.h"
#include <QString>
#include <optional>

namespace t2 {

enum class Status {
    Good = 0,
    Cancelled = 1,
    Error = 2, // one that no other status describes
    NoDistance = 64,
    OutsideLimits = 128,
    NoAngles = 256,
    NotFound = 512, // a search, lock or turn failed
    NotReady = 2048,
    NotLevel = 4096, // the compensator is out of its range, or the angles are missing
    GsiBusy = 8192,
    GsiOutOfPosition = 16384,
    TimedOut = 0x8000,
};

/// What the surveyor must decide before the request can succeed; the window asks, and requests again.
enum class Question { None, ChooseModel, ChooseBluetoothDevice, StartTracking, ChangeSearchSettings };

struct Error {
    Status status = Status::Error;
    int detail = 0; // the instrument's own error number
    Status operation = Status::Error; // NoDistance or NotFound where the failed step is known
    int stepText = 0; // the number of a text that says what was not done; the reason follows it
    QString text = {}; // the whole message, where no status says it
    Question question = Question::None;
};

/// Nothing when it went well.
using Outcome = std::optional<Error>;

/// An error that is only a text, by its number.
Error errorWithText(int text, Question question = Question::None);
/// The outcome, with a first sentence for the case that it is an error.
Outcome during(int stepText, Outcome outcome);

/// The message for the surveyor; empty after a cancel.
QString GetErrorText(const Error &error, ModelId model);
/// Empty for a number that the model does not have.
QString GetReturnCodeText(ModelId model, int code);

} // namespace t2
