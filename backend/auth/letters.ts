import { letter } from '#functions/_shared/mail/letter.ts'
import type { Mail } from '#functions/_shared/mail/mail.ts'
import { productName } from '#functions/_shared/mail/productName.ts'
import type { BackendContext } from '../context.ts'
import type { LinkKind } from './mailLinks.ts'

const notYou = "If this wasn't you, ignore this message: nothing changes."

/** The name of the product goes where they say so. */
const letters: Record<
  LinkKind | 'known',
  { heading: string; line: string; button: string; note: string }
> = {
  signup: {
    heading: 'Confirm your e-mail address',
    line: 'Someone signed up to {product} with this address and chose a password. If it was you, confirm the address, and your account is ready.',
    button: 'I signed up',
    note: "The link works once, for seven days. If it wasn't you, don't follow it, or that person can sign in as you. Without it the account stays closed, and you can sign up yourself at any time.",
  },
  recovery: {
    heading: 'Reset your password',
    line: 'Choose a new password for your {product} account.',
    button: 'Choose a new password',
    note: `The link works once, for an hour. ${notYou}`,
  },
  invite: {
    heading: "You're invited to {product}",
    line: 'An account is waiting for you. Open it and choose a password.',
    button: 'Open my account',
    note: 'The link works once, for seven days.',
  },
  magiclink: {
    heading: 'Sign in to {product}',
    line: 'This link signs you in.',
    button: 'Sign in',
    note: `The link works once, for an hour. ${notYou}`,
  },
  email_change: {
    heading: 'Confirm your new e-mail address',
    line: 'From then on you sign in to {product} with this address.',
    button: 'Confirm address',
    note: `The link works once, for a day. ${notYou}`,
  },
  known: {
    heading: 'You already have an account',
    line: 'Someone tried to sign up to {product} with this address. If it was you, sign in instead; there you can also choose a new password.',
    button: 'Sign in',
    note: notYou,
  },
}

export function accountLetter(
  kind: LinkKind | 'known',
  to: string,
  link: string,
  context: Pick<BackendContext, 'env'>,
): Mail {
  const product = productName(context)
  const { button, note, ...texts } = letters[kind]
  const [heading, line] = [texts.heading, texts.line].map((text) =>
    text.replace('{product}', product),
  ) as [string, string]
  const event = ({ recovery: 'password_reset', invite: 'user_invited' } as const)[kind as string]
  const mail = letter({
    from: product,
    to,
    subject: heading,
    heading,
    paragraphs: [line],
    button: { label: button, link },
    note,
  })
  return event ? { event, ...mail } : mail
}
