import { createHash } from 'node:crypto'
import { z } from 'zod'
import { mailServer } from '#functions/_shared/mail/smtp.ts'
import type { BackendContext } from '../context.ts'
import { deliverMail } from '../mail/deliverMail.ts'
import type { Account } from './accounts.ts'
import { AuthError } from './authError.ts'
import { accountLetter } from './letters.ts'
import { createLink, type LinkKind } from './mailLinks.ts'
import { redirectAddress } from './redirects.ts'

/** Whether a new address must be confirmed by mail: as the setting says, else when mail can be sent. */
export function confirmsAddresses({ env }: BackendContext): boolean {
  return (env('CONFIRM_EMAIL') || String(Boolean(env('SMTP_HOST')))) === 'true'
}

/** What a page sends along when it wants a code to exchange instead of a session in the address. */
export const challengeFields = {
  code_challenge: z.string().nullish(),
  code_challenge_method: z.string().nullish(),
}

export function challengeOf(body: {
  code_challenge?: string | null
  code_challenge_method?: string | null
}): string | undefined {
  if (!body.code_challenge) return undefined
  return body.code_challenge_method?.toLowerCase() === 'plain'
    ? challengeFor(body.code_challenge)
    : body.code_challenge
}

export const challengeFor = (verifier: string): string =>
  createHash('sha256').update(verifier).digest('base64url')

interface LinkOrder {
  kind: LinkKind
  account: Account
  newEmail?: string
  redirect: string | undefined
  challenge?: string
}

/** Makes a link that works once and gives its address. */
export async function makeLink(order: LinkOrder, context: BackendContext) {
  const { kind, account, newEmail, challenge } = order
  const redirect = redirectAddress(order.redirect, context).href
  const token = await context.engine.asOwner((db) =>
    createLink(db, { kind, userId: account.id, newEmail, challenge }),
  )
  const query = new URLSearchParams({ token, type: kind, redirect_to: redirect })
  return { token, redirect, address: `${context.url}/auth/v1/verify?${query}` }
}

export async function sendLink(order: LinkOrder, context: BackendContext): Promise<void> {
  const { address } = await makeLink(order, context)
  await deliverMail(
    accountLetter(order.kind, order.newEmail ?? order.account.email, address, context),
    context,
  ).catch((cause) => {
    context.log('Mail could not be sent', cause)
    throw notSent()
  })
}

/** Fails like a message that can't be sent, without sending one: so no answer tells who has an account. */
export async function requireMailServer({ env, log }: BackendContext): Promise<void> {
  await mailServer(env)
    ?.check()
    .catch((cause) => {
      log('The mail server does not answer as it should', cause)
      throw notSent()
    })
}

const notSent = () =>
  new AuthError(500, 'unexpected_failure', "The message couldn't be sent. Please try again later.")
