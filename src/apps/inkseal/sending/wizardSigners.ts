import { useState } from 'react'
import { callFunction } from '#core/data/functions.ts'
import { isEmail, normalizeEmail } from '#lib/email.ts'
import { type Signer, writeSigners } from '../records/signers.ts'

/** A signer while they are being listed. */
export interface WizardSigner {
  id: string
  name: string
  email: string
  role: string
  auth_method: string
  order_position: number
  /** Typed for a signer who has to know a code; it is never read back. */
  accessCode?: string
}

export const toWizardSigner = ({
  id,
  name,
  email,
  role,
  auth_method,
  order_position,
}: Signer): WizardSigner => ({ id, name, email, role, auth_method, order_position })

/** Numbers a list in its order. Those who signed together before their list was changed follow each other. */
export const inOrder = (signers: readonly WizardSigner[]): WizardSigner[] =>
  signers.map((signer, order_position) => ({ ...signer, order_position }))

const emptyEntry = { name: '', email: '', role: 'signer' }

/** The signers of an agreement while they are typed in, with the one that is typed at the moment. */
export function useSignerEntries(before: readonly WizardSigner[] = []) {
  const [signers, setSigners] = useState<readonly WizardSigner[]>(before)
  const [entry, setEntry] = useState(emptyEntry)
  const [problem, setProblem] = useState<string>()

  const problemOf = ({ name, email }: typeof entry) => {
    if (!name.trim()) return 'Enter the name, too.'
    if (!isEmail(normalizeEmail(email))) return 'Enter a complete e-mail address.'
    if (signers.some((signer) => normalizeEmail(signer.email) === normalizeEmail(email))) {
      return 'This address is in the list already.'
    }
    return undefined
  }
  /** Adds what is typed. Gives the new list, or nothing when the entry has to be corrected first. */
  const add = (): readonly WizardSigner[] | undefined => {
    const found = problemOf(entry)
    setProblem(found)
    if (found) return undefined
    const added = inOrder([
      ...signers,
      {
        id: crypto.randomUUID(),
        name: entry.name.trim(),
        email: normalizeEmail(entry.email),
        role: entry.role,
        auth_method: 'email',
        order_position: 0,
      },
    ])
    setSigners(added)
    setEntry(emptyEntry)
    return added
  }
  return {
    signers,
    setSigners,
    entry,
    setEntry: (values: Partial<typeof entry>) => {
      setProblem(undefined)
      setEntry((now) => ({ ...now, ...values }))
    },
    problem,
    add,
    /**
     * The whole list, with what was typed and not added yet; nothing while something has to be corrected.
     * An agreement that is sent needs all addresses, one that is prepared may wait for some.
     */
    settle: (isSending = false) => {
      const list = entry.name.trim() || entry.email.trim() ? add() : signers
      const wrong = list?.find(
        ({ name, email }) => !name.trim() || (email || isSending ? !isEmail(email.trim()) : false),
      )
      if (wrong)
        setProblem(`${wrong.name.trim() || 'A signer'} needs a name and a complete e-mail address.`)
      return wrong ? undefined : list
    },
  }
}

export type SignerEntries = ReturnType<typeof useSignerEntries>

/**
 * Makes an agreement's signers those of the list: who is there already keeps their row, and with it
 * their fields, so that a second attempt adds nobody twice.
 */
export async function saveSigners(
  documentId: string,
  list: readonly WizardSigner[],
  signingOrder?: 'parallel' | 'sequential',
): Promise<void> {
  const signers = list.map(({ accessCode, ...signer }) => signer)
  await writeSigners(documentId, { signers, signingOrder, isWhole: true })
  for (const { id, auth_method, accessCode } of list) {
    if (auth_method === 'access_code' && accessCode) {
      await callFunction('inkseal-access-code', { signer_id: id, code: accessCode })
    }
  }
}
