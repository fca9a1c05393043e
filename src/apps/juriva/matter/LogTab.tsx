import { FileClock } from 'lucide-react'
import { History } from '#core/history/History.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { historyWords, writeHistory } from '../audit/historyWords.ts'
import { isSample } from '../records/sampled.ts'
import type { MatterTabProps } from './matterTabs.ts'

/** Everything that happened in a matter: to itself, its papers, dates, conflicts and conversations. */
export default function LogTab({ matter }: MatterTabProps) {
  if (isSample(matter.id)) {
    return <EmptyState icon={FileClock} title="The log begins with your own matters" />
  }
  return (
    <div className="max-w-3xl">
      <History of={{ scopeId: matter.id }} words={historyWords} write={writeHistory} />
    </div>
  )
}
