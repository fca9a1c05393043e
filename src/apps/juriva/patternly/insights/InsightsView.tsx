/*
 * Switches between the use of templates, purchases and earnings. The choice is not kept here:
 * `detail` says which part is shown, and choosing another reports it through onShow. Only the
 * chosen part is mounted, and earnings are for admins alone.
 */
import { ChartNoAxesColumn } from 'lucide-react'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { LibraryTabProps } from '../parts/libraryTabs.ts'
import { usePatternly } from '../parts/usePatternly.ts'
import { Earnings } from './Earnings.tsx'
import { Purchases } from './Purchases.tsx'
import { Usage } from './Usage.tsx'

type Part = 'usage' | 'purchases' | 'earnings'

/** How templates are used, what was bought, and what the workspace earns. */
export default function InsightsView({ detail, onShow }: LibraryTabProps) {
  const { isAdmin } = usePatternly()
  // An unknown detail falls back to 'usage', and so does 'earnings' for someone who is not an
  // admin, so a detail cannot open a part that the control does not offer.
  const part: Part = detail === 'purchases' || (detail === 'earnings' && isAdmin) ? detail : 'usage'
  return (
    <>
      <SegmentedControl
        label="Insights"
        value={part}
        onValueChange={(next) => onShow(next === 'usage' ? '' : next)}
        options={[
          {
            value: 'usage',
            label: (
              <>
                <ChartNoAxesColumn aria-hidden /> Use
              </>
            ),
          },
          { value: 'purchases', label: 'Purchases' },
          ...(isAdmin ? [{ value: 'earnings' as const, label: 'Earnings' }] : []),
        ]}
      />
      {part === 'usage' && <Usage />}
      {part === 'purchases' && <Purchases />}
      {part === 'earnings' && <Earnings />}
    </>
  )
}
