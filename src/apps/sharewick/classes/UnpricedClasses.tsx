import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { toNumber } from '#lib/number.ts'
import { useEquity } from '../frame/EquityProvider.tsx'
import type { ShareClass } from '../records/shareClasses.ts'
import { ShareClassDialog } from './ShareClassDialog.tsx'

/** Names the preferred classes that a sale would pay like common ones, since nobody said what they cost. */
export function UnpricedClasses({ shareClasses }: { shareClasses: readonly ShareClass[] }) {
  const { canEdit } = useEquity()
  const [opened, setOpened] = useState<ShareClass>()
  const unpriced = shareClasses.filter(
    (row) =>
      row.class_type === 'preferred' &&
      row.issued_shares > 0 &&
      row.liquidation_preference > 0 &&
      !(toNumber(row.original_issue_price ?? row.price_per_share) > 0),
  )
  const [first] = unpriced
  if (!first) return null
  return (
    <>
      <Notice
        tone="warning"
        title={`${unpriced.map(({ name }) => name).join(', ')} without an issue price`}
        actions={
          canEdit && (
            <Button size="sm" variant="outline" onClick={() => setOpened(first)}>
              Enter the price
            </Button>
          )
        }
      >
        Preferred shares get back what was paid for them. Until that is known, they are paid like
        common ones.
      </Notice>
      {opened && <ShareClassDialog shareClass={opened} onClose={() => setOpened(undefined)} />}
    </>
  )
}
