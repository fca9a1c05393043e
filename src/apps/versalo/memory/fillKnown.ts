import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { counted } from '#core/ui/notation.ts'

/** Puts what the memory knows word for word into the empty segments of a file. */
export const fillKnown = (translationId: string) =>
  write({
    run: async () => {
      let filled = 0
      for (;;) {
        const count = await callDatabase('versalo_fill_known', { p_translation_id: translationId })
        filled += count
        if (count === 0) return filled
      }
    },
    changes: ['versalo_segments', 'versalo_translations'],
    success: (filled) =>
      filled
        ? `${counted(filled, 'segment')} filled from the memory`
        : 'The memory knows none of the rest',
    failure: 'The memory could not be used',
  })
