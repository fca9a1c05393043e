import { useStoredValue } from '#core/frame/useStoredValue.ts'
import type { CompanyRollup } from '#lib/deals/companies.ts'
import { companyIdFromName } from '#lib/deals/names.ts'
import { isObject, readList, readObject, readText } from '#lib/read.ts'
import { useCrm } from '../records/crm.ts'

interface CompanyNotes {
  notes: string
  tags: string[]
}

/**
 * Notes and tags on this device. Those of a company that was merged or is written anew are found under its other
 * names, until something is stored under the one that it has.
 */
export function useCompanyNotes({ id, aliases }: CompanyRollup) {
  const { userId } = useCrm()
  const [all, setAll] = useStoredValue(`dealwright-company-notes-${userId}`, readObject)
  const keys = [id, ...aliases.map((name) => companyIdFromName(name) ?? '')]
  const stored = readObject(keys.map((key) => all[key]).find(isObject))
  const own: CompanyNotes = {
    notes: readText(stored.notes, ''),
    tags: readList(stored.tags).flatMap((tag) => readText(tag, '') || []),
  }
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
