import { randomBytes } from 'node:crypto'
import { z } from 'zod'
import { readList, readObject } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { databaseRefusal } from '../databaseRefusal.ts'
import { dataOf } from '../dataOf.ts'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { keyedDigest, mailCode, openSession, sessionDigest } from '../outside/codes.ts'
import { countTry, type OutsideLink, openLink } from '../outside/links.ts'
import { Refusal } from '../reply.ts'
import { sameSecret } from '../rights/sameSecret.ts'
import type { Entry } from './ceremony.ts'

export const proof = z.discriminatedUnion('action', [
  z.object({ action: z.literal('request_code') }),
  z.object({
    action: z.literal('prove'),
    code: z.string().max(20).optional(),
    access_code: z.string().max(200).optional(),
  }),
])

interface SignerLink extends OutsideLink {
  signer_id: string
}

/** Mails a signer their code, or trades the codes that the sender asks for against a session. */
export async function proveIdentity(
  host: FunctionHost,
  token: string,
  entry: Entry,
  what: z.infer<typeof proof>,
): Promise<object> {
  const link = await openLink<SignerLink>(host, 'sign', token)
  const data = dataOf(
    await asService(host).from('inkseal_signers').select('email').eq('id', link.signer_id).single(),
  )
  const email = data.email.trim().toLowerCase()
  if (what.action === 'request_code') {
    const page = `${requiredEnv(host, 'PAGE_URL')}/sign/${token}`
    await mailCode(host, { link, email, owner: email, opens: 'the agreement', page })
    return {}
  }

  const page = await asService(host).rpc('inkseal_read_ceremony', { p_entry: { ...entry } })
  if (page.error) throw databaseRefusal(page.error)
  const missing = readList(readObject(page.data).missing)
  // Nothing was asked, so there is nothing that this person has shown.
  if (missing.length === 0) return {}
  if (missing.includes('access_code')) await checkAccessCode(host, link, what.access_code ?? '')
  return missing.includes('email_code')
    ? openSession(host, { link, email, owner: email }, what.code ?? '')
    : openPlainSession(host, link, email)
}

async function checkAccessCode(host: FunctionHost, link: SignerLink, typed: string) {
  await countTry(host, link, 'access_code')
  const data = dataOf(
    await asService(host)
      .from('inkseal_access_codes')
      .select('digest')
      .eq('signer_id', link.signer_id)
      .maybeSingle(),
  )
  const digest = keyedDigest(host, `access ${link.signer_id} ${typed.trim()}`)
  if (!data || !sameSecret(digest, data.digest)) {
    throw new Refusal(403, 'wrong_access_code', 'This access code is wrong. Ask the sender for it.')
  }
}

/** For someone who has typed the access code alone. */
async function openPlainSession(host: FunctionHost, link: SignerLink, email: string) {
  const sessionToken = randomBytes(32).toString('base64url')
  const expiresAt = new Date(Date.now() + 12 * 3_600_000).toISOString()
  dataOf(
    await asService(host)
      .from('outside_sessions')
      .insert({
        digest: sessionDigest(host, sessionToken),
        link_id: link.id,
        email,
        expires_at: expiresAt,
      }),
  )
  return { sessionToken, expiresAt }
}
