import { useState } from 'react'
import { Button } from '#core/ui/Button.tsx'

const atOnce = 50

/** The first rows of a list that may be long, and the button that shows the next ones. */
export function useFirst<Row>(rows: readonly Row[]) {
  const [most, setMost] = useState(atOnce)
  return {
    first: rows.slice(0, most),
    more: rows.length > most && (
      <Button
        variant="outline"
        size="sm"
        className="self-center"
        onClick={() => setMost(most + atOnce)}
      >
        Show more
      </Button>
    ),
  }
}
