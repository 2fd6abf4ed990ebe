/** How keys of well-known services begin. A key belongs into its card, which keeps it from models and from the chat. */
const KEYS: readonly RegExp[] = [
  /\bsk-[A-Za-z0-9_-]{20,}/,
  /\b[rsp]k_(?:live|test)_[A-Za-z0-9]{10,}/,
  /\bwhsec_[A-Za-z0-9]{20,}/,
  /\bgh[pousr]_[A-Za-z0-9]{30,}/,
  /\bgithub_pat_[A-Za-z0-9_]{30,}/,
  /\bglpat-[A-Za-z0-9_-]{20,}/,
  /\bxox[abeoprs]-[A-Za-z0-9-]{10,}/,
  /\b(?:ntn|secret)_[A-Za-z0-9]{40,}/,
  /\blin_api_[A-Za-z0-9]{30,}/,
  /\bfigd_[A-Za-z0-9_-]{30,}/,
  /\bpat[A-Za-z0-9]{14}\.[0-9a-f]{60,}/,
  /\bAIza[A-Za-z0-9_-]{35}/,
  /\b(?:AKIA|ASIA)[A-Z0-9]{16}\b/,
  /\bSG\.[A-Za-z0-9_-]{20,}\.[A-Za-z0-9_-]{20,}/,
  /\bhf_[A-Za-z0-9]{30,}/,
];

export const containsApiKey = (text: string): boolean => KEYS.some((key) => key.test(text));
