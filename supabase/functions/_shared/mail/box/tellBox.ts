import type { Json } from '#lib/database.generated.ts'
import { isObject, readList, readNumber, readText } from '#lib/read.ts'
import { dataOf } from '../../dataOf.ts'
import { reasonOf } from '../../steps/runSteps.ts'
import type { Box } from './openBox.ts'

interface Place {
  path: string
  role: string | null
  uid: number
  validity: string
}

interface Change {
  id: string
  what: string
  wanted: string
  changed_at: string
  places: Place[]
}

/** What folders are called that a provider lacks. */
const folderNames: Partial<Record<string, string>> = {
  archive: 'Archive',
  trash: 'Trash',
  junk: 'Junk',
  sent: 'Sent',
}

/** Carries to the provider what people did here. What can't be carried now is tried again at the next look. */
export async function tellBox(box: Box): Promise<void> {
  const { client, db, account } = box
  const waiting = dataOf(await db.rpc('postara_waiting_changes', { p_account_id: account.id }))
  const changes = readList(waiting).filter(isObject).map(readChange)
  if (changes.length === 0) return
  const folders = dataOf(
    await db.from('postara_folders').select('path, role').eq('account_id', account.id),
  )
  const note = async (told: Json[], p_failed = false) =>
    dataOf(await db.rpc('postara_told', { p_account_id: account.id, p_changes: told, p_failed }))
  const plain = ({ id, what, changed_at }: Change) => ({ id, what, changed_at })

  async function folderOf(role: string): Promise<string> {
    const known = folders.find((each) => each.role === role)
    if (known) return known.path
    const path = folderNames[role] ?? 'Archive'
    await client.mailboxCreate(path)
    folders.push({ path, role })
    return path
  }

  // Together what is alike: a hundred mails are archived with one command.
  for (const group of Map.groupBy(changes, (each) =>
    JSON.stringify([each.what, each.wanted, fromOf(each)?.path]),
  ).values()) {
    const [{ what, wanted } = group[0]!] = group
    const path = fromOf(group[0]!)?.path
    try {
      if (path === undefined) {
        await note(group.map(plain))
        continue
      }
      const uids = group.map((each) => fromOf(each)!.uid).join()
      const { uidValidity } = await client.mailboxOpen(path)
      // Its numbers have begun anew and mean other mails now. The next look finds these again.
      if (String(uidValidity) !== fromOf(group[0]!)!.validity) continue
      if (what === 'box') {
        const moved = await client.messageMove(uids, await folderOf(wanted), { uid: true })
        await note(
          group.map((each) => {
            const { uid } = fromOf(each)!
            // Servers that don't say where it lies now are asked at the next look.
            const next = moved ? moved.uidMap?.get(uid) : undefined
            return {
              ...plain(each),
              ...(moved && { moved: [{ path, uid }] }),
              ...(moved && next && { lies: { path: moved.destination, uid: next } }),
            }
          }),
        )
        continue
      }
      const mark =
        what === 'read' ? '\\Seen' : what === 'starred' ? '\\Flagged' : what.slice('label '.length)
      const options = { uid: true, useLabels: what.startsWith('label ') }
      await (wanted === 'true'
        ? client.messageFlagsAdd(uids, [mark], options)
        : client.messageFlagsRemove(uids, [mark], options))
      await note(group.map(plain))
    } catch (error) {
      console.error(`A mailbox could not be told of a change (${what}):`, reasonOf(error))
      await note(group.map(plain), true)
      if (!client.usable) throw error
    }
  }
}

/** Where a change is made: a mail that lies in several folders is moved out of the inbox. */
const fromOf = ({ places, what, wanted }: Change): Place | undefined =>
  (what === 'box' ? places.filter(({ role }) => role !== wanted) : places).toSorted(
    (a, b) => Number(b.role === 'inbox') - Number(a.role === 'inbox'),
  )[0]

const readChange = (value: Record<string, unknown>): Change => ({
  id: readText(value.id, ''),
  what: readText(value.what, ''),
  wanted: readText(value.wanted, ''),
  changed_at: readText(value.changed_at, ''),
  places: readList(value.places)
    .filter(isObject)
    .map(({ path, role, uid, validity }) => ({
      path: readText(path, ''),
      role: readText(role, '') || null,
      uid: readNumber(uid, 0),
      validity: readText(validity, ''),
    })),
})
