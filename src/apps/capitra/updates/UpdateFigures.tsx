/*
 * Adds up the mail of all updates into one row of figures. The letters are sorted to their update
 * by update_id, mailFigures sums up each update, and updateFigures makes the totals from those
 * sums.
 */
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { updateFigures } from '#lib/fundraising/updateFigures.ts'
import { mailFigures, useRoundMail } from '../letters/letters.ts'

/** What the round's updates came to. */
export function UpdateFigures() {
  const { letters, updates } = useRoundMail()
  const { figure } = useNotation()
  // One entry for each update, even one without letters. A letter whose update_id matches none of
  // the updates counts nowhere.
  const sums = updateFigures(
    updates.map(({ id }) => mailFigures(letters.filter(({ update_id }) => update_id === id))),
  )
  return (
    <FigureRow>
      <Figure label="Updates Sent" value={figure(sums.sent)} />
      <Figure label="Total Opens" value={figure(sums.opens)} />
      <Figure label="Avg Open Rate" value={`${sums.openRate}%`} />
      <Figure label="Link Clicks" value={figure(sums.clicks)} />
      <Figure label="Replies" value={figure(sums.replies)} />
    </FigureRow>
  )
}
