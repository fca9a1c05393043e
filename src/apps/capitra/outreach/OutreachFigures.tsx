/*
 * Boils the round's letters and meetings down to four figures in a row, computed afresh from the
 * shared state at each render.
 */
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { mailFigures, useRoundMail } from '../letters/letters.ts'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * An undefined rate becomes a dash, so it can't be mistaken for 0%.
 */
const percent = (rate: number | undefined) => (rate === undefined ? '—' : `${rate}%`)

/** What the round's letters came to. */
export function OutreachFigures() {
  const { letters } = useRoundMail()
  const { meetings } = useFundraiseState()
  const { figure } = useNotation()
  const { openRate, replyRate } = mailFigures(letters)
  // Leaves out cancelled meetings only; those that nobody came to still count as booked.
  const booked = meetings.filter(({ status }) => status !== 'cancelled')
  return (
    <FigureRow>
      <Figure label="Emails Sent" value={figure(letters.length)} />
      <Figure label="Open Rate" value={percent(openRate)} />
      <Figure label="Reply Rate" value={percent(replyRate)} />
      <Figure label="Meetings Booked" value={figure(booked.length)} />
    </FigureRow>
  )
}
