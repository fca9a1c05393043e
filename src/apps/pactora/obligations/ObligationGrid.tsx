import { usePactora } from '../parts/usePactora.ts'
import { deleteObligation } from './deleteObligation.ts'
import { ObligationCard } from './ObligationCard.tsx'
import { type ListedObligation, updateObligationStatus } from './obligations.ts'

interface ObligationGridProps {
  obligations: readonly ListedObligation[]
  mayChange?: boolean
  onOpen?: (obligation: ListedObligation) => void
}

export function ObligationGrid({ obligations, mayChange, onOpen }: ObligationGridProps) {
  const rights = usePactora()
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,17rem),1fr))] gap-3">
      {obligations.map((each) => (
        <li key={each.id}>
          <ObligationCard
            obligation={each}
            onOpen={onOpen && (() => onOpen(each))}
            {...((mayChange ?? (each.contract && rights.mayChange(each.contract))) && {
              onMoveToStatus: (id, status) => void updateObligationStatus(id, status),
              onDelete: () => void deleteObligation(each),
            })}
          />
        </li>
      ))}
    </ul>
  )
}
