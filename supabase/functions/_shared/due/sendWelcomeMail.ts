/*
 * Looks up the account behind a user id with the service client and sends its owner one welcome
 * letter. The payload brings only the id, so address and name are read when the work runs.
 * Building the letter is kept apart from sending it, and its wording follows the product name of
 * the host.
 */
import { readFilled, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { letter } from '../mail/letter.ts'
import { productName } from '../mail/productName.ts'

/**
 * Keyed by product name. A product without an entry gets the Orvane sentence.
 */
const beginnings: Record<string, string> = {
  Orvane: 'Open the app that you came for: they share this account, your workspace and its people.',
  Sharewick:
    'Set up your company, and its cap table, grants and rounds stay exact from the first share on.',
  Fiscora:
    'Set up your company, and its invoices, bills and bank accounts stand in one set of books.',
}

/** Greets a new person at the address and by the name that their account has. */
export async function sendWelcomeMail(payload: unknown, host: FunctionHost): Promise<void> {
  const userId = readText(readObject(payload).userId, '')
  const { data, error } = await asService(host).auth.admin.getUserById(userId)
  // An account that is gone by now is no failure: the work then ends without a letter. Other
  // errors are thrown.
  if (error && error.code !== 'user_not_found') throw error
  if (!data.user?.email) return
  const name = readFilled(data.user.user_metadata.display_name)
  await host.sendMail({
    event: 'welcome_email',
    ...welcomeLetter(host, data.user.email, name),
  })
}

export function welcomeLetter(host: FunctionHost, to: string, name: string | undefined) {
  const product = productName(host)
  return letter({
    from: product,
    to,
    subject: `Welcome to ${product}`,
    heading: name ? `Welcome, ${name}` : 'Welcome',
    paragraphs: [`Your account is ready. ${beginnings[product] ?? beginnings.Orvane}`],
    button: { label: `Open ${product}`, link: requiredEnv(host, 'PAGE_URL') },
  })
}
