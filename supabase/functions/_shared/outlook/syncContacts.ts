/*
 * Compares an Outlook address book with a workspace's own contacts, then carries out what was
 * chosen from the result. The comparison saves its two lists as `contacts_result`; importing and
 * merging read those lists back instead of comparing again, so a comparison has to come first.
 * Each of them then saves what is left, which keeps a handled person or match from being offered
 * twice. Contacts in the workspace change only through an import or a merge, and Outlook's only
 * through a merge.
 */
import { isSimilar, similarityRatio } from '#lib/deals/duplicates.ts'
import { companyIdFromName, normalizeContactName } from '#lib/deals/names.ts'
import { type JsonObject, readList, readObject, readText } from '#lib/read.ts'
import { asService } from '../clients.ts'
import { dataOf } from '../dataOf.ts'
import type { FunctionHost } from '../host.ts'
import { Refusal } from '../reply.ts'
import { logged, type Owner, openOutlook } from './connection.ts'

interface Person {
  id: string
  name: string
  email: string
  phone: string
  company: string
}

interface ContactsResult {
  new_contacts: Person[]
  fuzzy_matches: { outlook: Person; dealwright: Person; similarity: number }[]
}

/**
 * Cuts each list on its own, both in the answer and in what is saved. Import and merge look only
 * in the saved lists, so of 620 new people the last 120 can't be chosen until a later comparison
 * brings them up.
 */
const mostShown = 500

const personOf = (contact: JsonObject): Person => {
  // Only the first address and the first business number count. `mergeContacts` relies on that
  // when it replaces the first address and keeps those after it.
  const [email] = readList(contact.emailAddresses)
  const [phone] = readList(contact.businessPhones)
  // The address is put in lower case here because `compareContacts` looks it up in a set of
  // lower-case addresses and `mergeContacts` compares it with a lower-cased one. A mobile number
  // wins over a business number.
  return {
    id: readText(contact.id, ''),
    name: readText(contact.displayName, ''),
    email: readText(readObject(email).address, '').toLowerCase(),
    phone: readText(contact.mobilePhone, '') || readText(phone, ''),
    company: readText(contact.companyName, ''),
  }
}

async function readCrmContacts(host: FunctionHost, workspaceId: string): Promise<Person[]> {
  const people: Person[] = []
  // Both ends of a range are included: 0 to 999, then 1000 to 1999. The fixed order by id keeps a
  // contact from turning up on two pages or on none.
  for (let from = 0; ; from += 1000) {
    const rows = dataOf(
      await asService(host)
        .from('dealwright_contacts')
        .select('id, name, email, phone, company')
        .eq('workspace_id', workspaceId)
        .is('deleted_at', null)
        .order('id')
        .range(from, from + 999),
    )
    people.push(...rows)
    // A page that isn't full is the last. With exactly 2000 contacts, a third and empty page ends
    // the loop.
    if (rows.length < 1000) return people
  }
}

/** Who stands in the address book, but not here; and who may be the same person. Nothing is written. */
export const compareContacts = (host: FunctionHost, owner: Owner) =>
  logged(host, owner, 'contacts', async () => {
    const { graph, save } = await openOutlook(host, owner)
    const theirs = (
      await graph.list(
        'me/contacts?$top=100&$select=id,displayName,emailAddresses,mobilePhone,businessPhones,companyName',
      )
    )
      .map(personOf)
      .filter(({ name, email }) => name || email)
    const own = await readCrmContacts(host, owner.workspaceId)
    // Contacts without an address are left out, so that two empty addresses never pass for the
    // same person.
    const emails = new Set(own.map(({ email }) => email.toLowerCase()).filter(Boolean))
    const names = own.map((person) => ({ person, key: normalizeContactName(person.name) }))
    // Each name is then compared only with names that share its first letter, not with the whole
    // workspace. The price is that keys with different first letters never become a match, however
    // close they are otherwise.
    const byLetter = Map.groupBy(names, ({ key }) => key[0] ?? '')

    const result: ContactsResult = { new_contacts: [], fuzzy_matches: [] }
    let sameCount = 0
    for (const outlook of theirs) {
      // The same address settles it, even if the names differ: the person is counted, but appears
      // in neither list.
      if (outlook.email && emails.has(outlook.email)) {
        sameCount += 1
        continue
      }
      const key = normalizeContactName(outlook.name)
      // Takes the closest of the names that pass 0.8. An empty key matches nobody, so someone with
      // only an address ends up among the new contacts.
      const [near] = (byLetter.get(key[0] ?? '') ?? [])
        .filter((each) => key && isSimilar(key, each.key, 0.8))
        .map((each) => ({ ...each, ratio: similarityRatio(key, each.key) }))
        .sort((a, b) => b.ratio - a.ratio)
      if (near) {
        // A whole percentage: a ratio of 0.874 becomes 87.
        const similarity = Math.round(near.ratio * 100)
        result.fuzzy_matches.push({ outlook, dealwright: near.person, similarity })
      } else result.new_contacts.push(outlook)
    }
    // Counted before the lists are cut, so `conflicts_found` can be higher than the number of
    // matches returned. People known by their address count as skipped.
    const counts = {
      events_created: 0,
      events_updated: 0,
      events_skipped: sameCount,
      conflicts_found: result.fuzzy_matches.length,
    }
    // The best matches come first, so the cut drops the weakest.
    const shown = {
      new_contacts: result.new_contacts.slice(0, mostShown),
      fuzzy_matches: result.fuzzy_matches
        .sort((a, b) => b.similarity - a.similarity)
        .slice(0, mostShown),
    }
    await save({ contacts_result: shown as never })
    return { counts, ...shown }
  })

/**
 * The casts check nothing at run time: the shape of the entries rests on what `compareContacts`
 * saved.
 */
const resultOf = (stored: unknown): ContactsResult => {
  const { new_contacts, fuzzy_matches } = readObject(stored)
  return {
    new_contacts: readList(new_contacts) as unknown as Person[],
    fuzzy_matches: readList(fuzzy_matches) as unknown as ContactsResult['fuzzy_matches'],
  }
}

/** Brings in the people who were chosen: an address book holds friends and doctors, too. */
export async function importContacts(host: FunctionHost, owner: Owner, ids: readonly string[]) {
  const { link, save } = await openOutlook(host, owner)
  const { new_contacts, fuzzy_matches } = resultOf(link.contacts_result)
  // People are taken from the saved list, not from the caller: an unknown id is passed over and
  // doesn't count as imported.
  const wanted = new_contacts.filter(({ id }) => ids.includes(id))
  if (wanted.length) {
    // Outlook's id is dropped from the row, since it is no id of this table.
    dataOf(
      await asService(host)
        .from('dealwright_contacts')
        .insert(
          wanted.map(({ id: _, ...person }) => ({
            ...person,
            workspace_id: owner.workspaceId,
            company_id: companyIdFromName(person.company) ?? null,
          })),
        ),
    )
  }
  // Saved after the insert, so that people leave the list only once they are in. Asking again with
  // the same ids then finds nobody.
  const rest = { new_contacts: new_contacts.filter(({ id }) => !ids.includes(id)), fuzzy_matches }
  await save({ contacts_result: rest as never })
  return { imported: wanted.length, ...rest }
}

/**
 * A missing field leaves both sides as they are. An empty phone or company clears the value in
 * Outlook, while an empty name or address isn't sent there.
 */
type Fields = Partial<Pick<Person, 'name' | 'email' | 'phone' | 'company'>>

/** Gives both sides of a match the values that were picked. No contact is deleted on either. */
export async function mergeContacts(
  host: FunctionHost,
  owner: Owner,
  merges: readonly { dealwright_id: string; outlook_id: string; fields: Fields }[],
) {
  const { link, graph, save } = await openOutlook(host, owner)
  const { new_contacts, fuzzy_matches } = resultOf(link.contacts_result)
  const done = new Set<string>()
  for (const { dealwright_id, outlook_id, fields } of merges) {
    // Both ids must belong to the same saved match, so a caller can't pair up two contacts that
    // were never compared.
    const match = fuzzy_matches.find(
      ({ outlook, dealwright }) => outlook.id === outlook_id && dealwright.id === dealwright_id,
    )
    if (!match) {
      throw new Refusal(
        409,
        'conflict',
        'This match has changed. Please compare the contacts again.',
      )
    }
    const { name, email, phone, company } = fields
    // Without any fields nothing is written on either side, and the match merely leaves the list.
    if (Object.keys(fields).length) {
      // The workspace is part of the condition because this client acts as the service, not as the
      // user.
      dataOf(
        await asService(host)
          .from('dealwright_contacts')
          .update({
            ...fields,
            ...(company !== undefined && { company_id: companyIdFromName(company) ?? null }),
          })
          .match({ id: dealwright_id, workspace_id: owner.workspaceId }),
      )
      const { outlook } = match
      const path = `me/contacts/${encodeURIComponent(outlook_id)}`
      // Holds only what differs from the saved Outlook contact. If just the phone was picked anew,
      // the patch carries `mobilePhone` alone, and the addresses aren't fetched.
      const change = {
        ...(name && name !== outlook.name && { displayName: name }),
        ...(email &&
          email.toLowerCase() !== outlook.email && {
            emailAddresses: [
              { address: email, name: name || outlook.name },
              // The list is written whole, and people have more than one address.
              ...readList((await graph.get(`${path}?$select=emailAddresses`)).emailAddresses).slice(
                1,
              ),
            ],
          }),
        ...(phone !== undefined && phone !== outlook.phone && { mobilePhone: phone || null }),
        ...(company !== undefined &&
          company !== outlook.company && { companyName: company || null }),
      }
      if (Object.keys(change).length) await graph.patch(path, change)
    }
    done.add(`${outlook_id} ${dealwright_id}`)
  }
  const rest = {
    new_contacts,
    fuzzy_matches: fuzzy_matches.filter(
      ({ outlook, dealwright }) => !done.has(`${outlook.id} ${dealwright.id}`),
    ),
  }
  await save({ contacts_result: rest as never })
  return { merged: merges.length, ...rest }
}
