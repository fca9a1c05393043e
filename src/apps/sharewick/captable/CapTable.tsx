import { useState } from 'react'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { ShareClasses } from '../classes/ShareClasses.tsx'
import type { Basis } from './capTableView.ts'
import { FullyDilutedCapTableView } from './FullyDilutedCapTableView.tsx'
import { HoldingSheet } from './HoldingSheet.tsx'
import { Overview } from './Overview.tsx'
import { useCapTable } from './useCapTable.ts'

const parts = [
  { value: 'overview', label: 'Overview' },
  { value: 'holders', label: 'Holders' },
  { value: 'classes', label: 'Share classes' },
] as const
type Part = (typeof parts)[number]['value']

export default function CapTable() {
  const [part, setPart] = useState<Part>('overview')
  const [basis, setBasis] = useState<Basis>('diluted')
  const [openId, setOpenId] = useState<string>()
  const capital = useCapTable(basis === 'converted')
  const shared = { capital, basis, onBasisChange: setBasis, onOpen: setOpenId }
  return (
    <>
      <SegmentedControl label="Part" options={[...parts]} value={part} onValueChange={setPart} />
      {part === 'overview' && <Overview {...shared} />}
      {part === 'holders' && <FullyDilutedCapTableView {...shared} />}
      {part === 'classes' && <ShareClasses />}
      {capital.data && (
        <HoldingSheet rowId={openId} capital={capital.data} onClose={() => setOpenId(undefined)} />
      )}
    </>
  )
}
