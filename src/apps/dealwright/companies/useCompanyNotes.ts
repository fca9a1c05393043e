/*
 * Keeps notes and tags per company in one stored object for each user, keyed by company id. On
 * reading, entries kept under merged names or aliases are joined to the company's own; on the
 * first change the joined result is saved under its id. The list in from then records which
 * entries were taken in, so they are not joined a second time.
 */
import type { Row } from '#core/data/client.ts'
import { useStoredValue } from '#core/frame/useStoredValue.ts'
import type { CompanyRollup } from '#lib/deals/companies.ts'
import { companyIdFromName } from '#lib/deals/names.ts'
import { readList, readObject, readText } from '#lib/read.ts'
import { merges } from '../duplicates/merge.ts'
import { useCrm } from '../records/crm.ts'

interface CompanyNotes {
  notes: string
  tags: string[]
  /** Under which other names something stood that is part of these. */
  from: string[]
}

/**
 * Stored data may have any shape: what is missing or not a text becomes empty or is dropped.
 */
const readNotes = (stored: unknown): CompanyNotes => {
  const { notes, tags, from } = readObject(stored)
  const texts = (list: unknown) => readList(list).flatMap((each) => readText(each, '') || [])
  return { notes: readText(notes, ''), tags: texts(tags), from: texts(from) }
}

/** All names that went into this one, also by way of others. */
function formerNames(names: readonly string[], merged: readonly Row<'dealwright_merges'>[]) {
  const found = new Set(names)
  // A Set also visits what is added during the loop, which follows chains: if B went into A and C
  // into B, A finds B, then C. Names already found are not added again, so circles end.
  for (const name of found) {
    for (const { kind, record, former, undone_at } of merged) {
      if (kind === 'companies' && !undone_at && record === name)
        for (const each of former) found.add(each)
    }
  }
  return [...found]
}

/**
 * Notes and tags on this device. Those of a company that was merged into this one, or is written anew, go along.
 */
export function useCompanyNotes({ id, name, aliases }: CompanyRollup) {
  const { userId, workspaceId } = useCrm()
  const { rows: merged } = merges.useList(workspaceId)
  const [all, setAll] = useStoredValue(`dealwright-company-notes-${userId}`, readObject)
  const ids = formerNames([name, ...aliases], merged).map((each) => companyIdFromName(each) ?? '')
  const stored = readNotes(all[id])
  // Left out are the company itself, ids without an entry, and entries taken in before. Without
  // the last check, text deleted after a merge would come back.
  const others = [...new Set(ids)].filter(
    (key) => key !== id && all[key] && !stored.from.includes(key),
  )
  const parts = [stored, ...others.map((key) => readNotes(all[key]))]
  const own: CompanyNotes = {
    notes: parts.flatMap(({ notes }) => notes || []).join('\n\n'),
    tags: [...new Set(parts.flatMap(({ tags }) => tags))],
    from: [...stored.from, ...others],
  }
  // Writes all of own, not just the changed part, so joined notes and from are saved together. The
  // other entries stay where they are.
  const change = (next: Partial<CompanyNotes>) => setAll({ ...all, [id]: { ...own, ...next } })
  return {
    ...own,
    setNotes: (notes: string) => change({ notes }),
    addTag(typed: string) {
      const tag = typed.trim()
      if (tag && !own.tags.includes(tag)) change({ tags: [...own.tags, tag] })
    },
    removeTag: (tag: string) => change({ tags: own.tags.filter((each) => each !== tag) }),
  }
}
