import type { Email } from 'postal-mime'
import { plainText } from './plainText.ts'

/** What somebody wrote, without markup. Some programs send a page alone, with its pictures among the words. */
export const writtenText = ({ text, html }: Pick<Email, 'text' | 'html'>): string =>
  text?.trim()
    ? text
    : plainText((html ?? '').replace(/\bdata:[\w/+.;=-]*,[\w+/=%]*/gi, '').slice(0, 500_000))
