import { useFinder } from '#core/ui/finders.ts'
import { stageLabel } from '#lib/fundraising/records.ts'
import { matchesSearch } from '#lib/text.ts'
import { useFundraiseState } from '../records/fundraise.ts'

const most = 8

/** Lets the palette find investors by name, firm, address and tags. */
export function useRoundFinders(): void {
  const { investors, setSelectedInvestorId } = useFundraiseState()
  useFinder({
    group: 'Investors',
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
}
