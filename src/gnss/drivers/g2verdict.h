#pragma once

/// What became of a request to the receiver.
enum class G2Verdict {
    Accepted,
    Refused, // the receiver said no, or the request cannot be made
    NoAnswer, // it may or may not have been done
    NotSupported, // this receiver has no such thing; nothing was sent
    Cancelled, // by the surveyor; what was sent before stands
};

/// The verdict on a sequence: accepted only when each step was, else the first that was not.
inline G2Verdict both(G2Verdict first, G2Verdict second) { return first == G2Verdict::Accepted ? second : first; }
inline G2Verdict verdictOf(bool succeeded) { return succeeded ? G2Verdict::Accepted : G2Verdict::Refused; }
inline bool isAccepted(G2Verdict verdict) { return verdict == G2Verdict::Accepted; }

/// What a message means for the command that waits: with None it waits on.
enum class Reply { None, Accepted, Refused };
inline Reply replyOf(bool isAccepted) { return isAccepted ? Reply::Accepted : Reply::Refused; }
/// For a message that refuses nothing.
inline Reply acceptedIf(bool isAnswer) { return isAnswer ? Reply::Accepted : Reply::None; }
