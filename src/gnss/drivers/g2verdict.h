#pragma once

/// The outcome of a request to the receiver.
enum class G2Verdict {
    Accepted,
    Refused, // by the receiver, or because the request is invalid
    NoAnswer, // it may or may not have been carried out
    NotSupported, // by this receiver; nothing was sent
    Cancelled, // by the surveyor; what was sent before remains in effect
};

/// Returns Accepted if both steps were accepted, otherwise the first verdict that was not.
inline G2Verdict both(G2Verdict first, G2Verdict second) { return first == G2Verdict::Accepted ? second : first; }
inline G2Verdict verdictOf(bool succeeded) { return succeeded ? G2Verdict::Accepted : G2Verdict::Refused; }
inline bool isAccepted(G2Verdict verdict) { return verdict == G2Verdict::Accepted; }
/// Returns whether the receiver may or may not have carried out the request.
inline bool isUndecided(G2Verdict verdict) { return verdict == G2Verdict::NoAnswer || verdict == G2Verdict::Cancelled; }

/// What a message means for the command that awaits its answer. With None, it continues to wait.
enum class Reply { None, Accepted, Refused };
inline Reply replyOf(bool isAccepted) { return isAccepted ? Reply::Accepted : Reply::Refused; }
/// For messages that cannot refuse a command.
inline Reply acceptedIf(bool isAnswer) { return isAnswer ? Reply::Accepted : Reply::None; }
