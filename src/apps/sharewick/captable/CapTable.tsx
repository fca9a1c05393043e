import { useState } from 'react'
import { SubTabBar } from '#core/frame/SubTabBar.tsx'
import { ShareClasses } from '../classes/ShareClasses.tsx'
import { usePersistentState } from '../modeling/pool/usePersistentState.ts'
import { useCapTable } from '../parts/useCapTable.ts'
import type { Basis } from './capTableView.ts'
import { FullyDilutedCapTableView } from './FullyDilutedCapTableView.tsx'
import { HoldingSheet } from './HoldingSheet.tsx'
import { Overview } from './Overview.tsx'

const parts = [
  { slug: 'overview', label: 'Overview' },
  { slug: 'holders', label: 'Holders' },
  { slug: 'classes', label: 'Share classes' },
]

/** Who owns the company: at a glance, holder by holder, and by which kinds of shares. */
export default function CapTable() {
  const [part, setPart] = usePersistentState('sharewick-cap-table-part', 'overview', {
    deserialize: (slug) => parts.find((one) => one.slug === slug)?.slug,
  })
  const [basis, setBasis] = useState<Basis>('diluted')
  const [openId, setOpenId] = useState<string>()
  const capital = useCapTable(basis === 'converted')
  const shared = { capital, basis, onBasisChange: setBasis, onOpen: setOpenId }
  return (
    <>
      <SubTabBar subTabs={parts} activeSlug={part} onSelect={setPart} />
      {part === 'overview' && <Overview {...shared} />}
      {part === 'holders' && <FullyDilutedCapTableView {...shared} />}
      {part === 'classes' && <ShareClasses />}
      {capital.data && (
        <HoldingSheet rowId={openId} capital={capital.data} onClose={() => setOpenId(undefined)} />
      )}
    </>
  )
}
