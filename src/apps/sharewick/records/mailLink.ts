import { callFunction } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'

/** Mails a link to the person it is for; `sent` is false without a mail server. */
export const mailLink = (kind: 'equity' | 'grant', id: string) =>
  write({
    run: () => callFunction('sharewick-mail-link', { kind, id }),
    changes: [],
  })
