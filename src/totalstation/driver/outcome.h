#pragma once

#include "totalstation/models/modelids.h"
#include <QString>
#include <optional>

namespace t2 {

enum class Status {
    Good = 0,
    Cancelled = 1,
    Error = 2, // any error without a status of its own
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

/// What the surveyor must decide before a failed request can succeed. The window asks, then repeats the request.
enum class Question { None, ChooseModel, ChooseBluetoothDevice, StartTracking, ChangeSearchSettings };

struct Error {
    Status status = Status::Error;
    int detail = 0; // the instrument's own error number
    Status operation = Status::Error; // NotFound if a search or a fine adjustment failed
    int stepText = 0; // number of the text that names the failed step; the reason follows it in the message
    QString text = {}; // the complete message, used in place of one made from the status
    Question question = Question::None;
};

/// The result of an operation; nullopt if it succeeded.
using Outcome = std::optional<Error>;

/// Returns an error whose message is the text with the number `text`.
Error errorWithText(int text, Question question = Question::None);
/// Returns `outcome`. An error without a step gets `stepText` as the first sentence of its message.
Outcome during(int stepText, Outcome outcome);

/// Returns the message for the surveyor; empty after a cancel.
QString GetErrorText(const Error &error, ModelId model);
/// Returns the meaning of an instrument's error number; empty if the number is unknown for `model`.
QString GetReturnCodeText(ModelId model, int code);

} // namespace t2
