/** What the programs underneath say of a download that failed, and what it means to whoever waits for it. */
const meanings: [RegExp, string][] = [
  [/checksum mismatch/i, 'The download arrived damaged and was thrown away. Try again.'],
  [
    /\b(aborted|terminated|fetch failed|socket hang up|ECONN\w+|ENOTFOUND|EAI_AGAIN|ETIMEDOUT|net::ERR_\w+)\b/,
    'The connection broke off, or there is none. Try again.',
  ],
  [/\bENOSPC\b/, 'The disk is full. Make room, and try again.'],
]

export const explainDownload = (message: string): string =>
  meanings.find(([pattern]) => pattern.test(message))?.[1] ?? message
