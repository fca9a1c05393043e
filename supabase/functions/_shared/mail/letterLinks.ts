import { createHmac } from 'node:crypto'
import { type FunctionHost, requiredEnv } from '../host.ts'
import { isPublicAddress } from '../outgoing/publicAddress.ts'
import { sameSecret } from '../rights/sameSecret.ts'

/** A letter as its links know it. */
export interface MarkedLetter {
  id: string
  mark: string
}

/** What a link in a letter is for: showing that it was opened, leading on, or leaving. */
export type LinkPurpose = 'open' | 'click' | 'leave'

/**
 * Links carry the letter's id and what only its mark could have made of their purpose. So one that is passed on
 * opens nothing else: who has a newsletter's link to an article can't unsubscribe its reader.
 */
const proofOf = (mark: string, purpose: LinkPurpose, target = ''): string =>
  createHmac('sha256', mark).update(`${purpose} ${target}`).digest('base64url').slice(0, 22)

export const linkKey = (letter: MarkedLetter, purpose: LinkPurpose, target?: string): string =>
  `${letter.id}.${proofOf(letter.mark, purpose, target)}`

export function readLinkKey(key: string): { id: string; proof: string } | undefined {
  const [, id, proof] =
    /^([0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})\.([\w-]{22})$/.exec(key) ?? []
  return id && proof ? { id, proof } : undefined
}

export const isProof = (
  proof: string,
  letter: { mark: string },
  purpose: LinkPurpose,
  target?: string,
): boolean => sameSecret(proof, proofOf(letter.mark, purpose, target))

/**
 * Where links in letters lead back to, or undefined while nobody outside could open them. The setting
 * ALLOW_LOCAL_CALLS=true lets them lead to this machine.
 */
export function linkPlace(host: Pick<FunctionHost, 'env'>): string | undefined {
  const place = requiredEnv(host as FunctionHost, 'SUPABASE_URL')
  const { protocol, hostname } = new URL(place)
  const isPublic =
    protocol === 'https:' &&
    hostname.includes('.') &&
    isPublicAddress(hostname.replace(/^\[|\]$/g, '')) !== false
  return isPublic || host.env('ALLOW_LOCAL_CALLS') === 'true'
    ? `${place}/functions/v1/letter`
    : undefined
}
