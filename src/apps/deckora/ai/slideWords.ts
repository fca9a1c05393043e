import type { AnswerOf } from '#core/data/functions.ts'
import { composeSlide, type Look, type SlideWords } from '../model/composeSlide.ts'
import type { SlidePlan } from '../model/slide.ts'

type WrittenSlide = NonNullable<AnswerOf<'deckora-ai'>['slides']>[number]

const sample = 'Sample figures: put in your own'

/** What a model wrote, laid out. Figures that nobody gave it say so on the slide, or they would be taken for true. */
export function laidOut(written: readonly WrittenSlide[], look: Look): SlidePlan[] {
  return written.map(({ hasInventedFigures, ...slide }) => {
    const words = slide as SlideWords
    const subtitle = hasInventedFigures
      ? [words.subtitle, sample].filter(Boolean).join(' · ')
      : words.subtitle
    return composeSlide({ ...words, subtitle }, look)
  })
}
