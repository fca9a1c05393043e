import { FileText, UserRound } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useFinder } from '#core/ui/finders.ts'
import { containing } from '#lib/searchPattern.ts'
import type { OfferedView } from '../navigation/offeredViews.ts'
import { useOpenPlace } from '../navigation/useViewAddress.ts'

const most = 8

/** Lets the palette find the company's holders and documents, where this person has a list of them. */
export function useEquityFinders(companyId: string, views: readonly OfferedView[]): void {
  const open = useOpenPlace()
  const isAsked = (view: string, words: string[]) =>
    words.join('').length > 1 && views.some(({ key }) => key === view)
  useFinder({
    group: 'Stakeholders',
    find: async (words, signal) => {
      if (!isAsked('stakeholders', words)) return []
      const named = words.reduce(
        (query, word) => query.ilike('name', containing(word)),
        supabase
          .from('sharewick_shareholders')
          .select('id, name, type')
          .match({ company_id: companyId })
          .is('archived_at', null),
      )
      const found = dataOf(await named.order('name').order('id').limit(most).abortSignal(signal))
      // One person may hold several classes, each in a row of its own.
      const people = new Map(found?.map((row) => [row.name, row]))
      return [...people.values()].map(({ id, name, type }) => ({
        id,
        label: name,
        icon: UserRound,
        detail: type.replaceAll('_', ' '),
        run: () => open('stakeholders', name),
      }))
    },
  })
  useFinder({
    group: 'Documents',
    find: async (words, signal) => {
      if (!isAsked('documents', words)) return []
      const named = words.reduce(
        (query, word) => query.ilike('title', containing(word)),
        supabase
          .from('sharewick_documents')
          .select('id, title, created_at')
          .match({ company_id: companyId }),
      )
      const newest = named.order('created_at', { ascending: false }).order('id')
      return (dataOf(await newest.limit(most).abortSignal(signal)) ?? []).map(
        ({ id, title, created_at }) => ({
          id,
          label: title,
          icon: FileText,
          date: created_at,
          run: () => open('documents/vault', title),
        }),
      )
    },
  })
}
