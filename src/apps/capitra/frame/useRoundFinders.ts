/*
 * Registers two finders with the palette. Investors are filtered in memory from the fundraise
 * state, while documents are queried from the database for the active round. Both want at least
 * two typed characters and stop at the same number of results.
 */
import { FileText } from 'lucide-react'
import { useNavigate } from 'react-router'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { useFinder } from '#core/ui/finders.ts'
import { stageLabel } from '#lib/fundraising/records.ts'
import { documentCategories } from '#lib/fundraising/room.ts'
import { containing } from '#lib/searchPattern.ts'
import { matchesSearch } from '#lib/text.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * Counts for each group on its own, so both together give up to 16 results.
 */
const most = 8

/** Lets the palette find investors by name, firm, address and tags, and the data room's documents. */
export function useRoundFinders(): void {
  const { investors, setSelectedInvestorId, activeRound, isSample } = useFundraiseState()
  const navigate = useNavigate()
  useFinder({
    group: 'Investors',
    // The length is summed over all words: "a b" makes two characters and searches, "a" alone does
    // not.
    find: async (words) => {
      if (words.join('').length < 2) return []
      return investors
        .filter(({ name, firm, email, tags }) =>
          words.every((word) => matchesSearch(word, [name, firm, email, ...tags])),
        )
        .slice(0, most)
        .map(({ id, name, firm, stage }) => ({
          id,
          label: name,
          detail: [firm, stageLabel(stage)].filter(Boolean).join(' · '),
          run: () => setSelectedInvestorId(id),
        }))
    },
  })
  useFinder({
    group: 'Data room',
    // The sample round never reaches the database. Each word adds another ilike filter, and
    // chained filters must all hold, so every word has to occur in the name.
    find: async (words, signal) => {
      if (isSample || words.join('').length < 2) return []
      const named = words.reduce(
        (query, word) => query.ilike('name', containing(word)),
        supabase
          .from('capitra_documents')
          .select('id, name, category')
          .eq('round_id', activeRound.id),
      )
      // The id settles the order among equal names, so the limit cuts at the same place each time.
      const found = dataOf(await named.order('name').order('id').limit(most).abortSignal(signal))
      return (found ?? []).map(({ id, name, category }) => ({
        id,
        label: name,
        icon: FileText,
        detail: documentCategories[category as keyof typeof documentCategories],
        run: () => navigate('/capitra/dataroom/documents'),
      }))
    },
  })
}
