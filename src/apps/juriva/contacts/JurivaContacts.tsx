/*
 * Shows the contacts as a register and adds to each card the number of matters that the contact
 * takes part in. Contacts and parties are matched by normalized name or email, in the database for
 * a real scope and in memory for the samples. `useMatterCounts` hides that difference behind one
 * function, which the register's card calls for each contact.
 */
import { useQuery } from '@tanstack/react-query'
import { ContactRound } from 'lucide-react'
import { useMemo } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { isSample, useSampleList } from '../records/sampled.ts'
import { sampleParties } from '../records/samples/matters.ts'
import { contactRoles, contacts, type LegalContact } from './contacts.ts'
import { JurivaContactRow } from './JurivaContactRow.tsx'

/**
 * Gives the normalized texts that identify somebody. An empty or missing text becomes an empty
 * array, which `flatMap` drops: ' Ann Lee ' with no email gives ['ann lee']. Without this, two
 * people lacking an email would match on the empty string.
 */
const keysOf = ({ name, email }: Pick<LegalContact, 'name' | 'email'>) =>
  [name, email].flatMap((text) => text?.trim().toLowerCase() || [])

/** In how many matters each contact takes part, by name or address. */
function useMatterCounts(scopeId: string | undefined) {
  const { rows } = contacts.useList(scopeId)
  const samples = useSampleList(sampleParties)
  const isMade = isSample(scopeId)
  // The keys of all rows are part of the query key, so a changed name or address leads to a new
  // count. Sample scopes and empty lists ask nothing.
  const { data } = useQuery(
    tableQuery({
      key: ['juriva-contact-matters', scopeId ?? null, rows.map(keysOf)],
      tables: ['juriva_parties'],
      enabled: Boolean(scopeId) && !isMade && rows.length > 0,
      read: async () => {
        const p_contacts = rows.map((contact) => ({ id: contact.id, keys: keysOf(contact) }))
        const counts = await callDatabase('juriva_contact_matters', {
          p_workspace_id: scopeId ?? '',
          p_contacts,
        })
        // Indexed by contact id, so each card finds its count without a search.
        return new Map(counts.map(({ id, matters }) => [id, matters]))
      },
    }),
  )
  return useMemo(
    () => (contact: LegalContact) => {
      // Undefined means not counted yet; once the answer is there, a contact missing from it
      // counts as 0.
      if (!isMade) return data ? (data.get(contact.id) ?? 0) : undefined
      const keys = keysOf(contact)
      // One shared key is enough, so a party with the same email but another spelling of the name
      // still matches.
      const own = samples.filter((party) =>
        keysOf({ name: party.name, email: party.email ?? '' }).some((key) => keys.includes(key)),
      )
      // The set counts matters and not parties: three matching parties in matters A, A and B give
      // 2.
      return new Set(own.map(({ matter_id }) => matter_id)).size
    },
    [data, isMade, samples],
  )
}

/** Everybody outside the house whom the practice deals with. */
export default function JurivaContacts() {
  const { scopeId, canEdit } = useJuriva()
  const countOf = useMatterCounts(scopeId)
  // The card closes over `countOf`, so the register must be rebuilt when the counts arrive;
  // otherwise the cards would keep the old function.
  const register = useMemo(
    () =>
      defineRegister<LegalContact>({
        id: 'contact',
        noun: 'contact',
        icon: ContactRound,
        hint: 'Clients, counsel, experts and courts, with how to reach them.',
        records: contacts,
        fields: [
          { key: 'name', label: 'Name', required: true },
          {
            key: 'role',
            label: 'Role',
            kind: 'choice',
            required: true,
            initial: 'client',
            choices: Object.entries(contactRoles).map(([value, { label }]) => ({ value, label })),
          },
          { key: 'company', label: 'Company' },
          { key: 'email', label: 'Email', kind: 'email' },
          { key: 'phone', label: 'Phone' },
          { key: 'notes', label: 'Notes', kind: 'long' },
        ],
        card: (contact) => <JurivaContactRow contact={contact} matterCount={countOf(contact)} />,
      }),
    [countOf],
  )
  return (
    <>
      <PracticeMark />
      <RegisterView register={register} scopeId={scopeId} canEdit={canEdit} />
    </>
  )
}
