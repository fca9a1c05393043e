import { cn } from '#core/ui/cn.ts'

/** For thumbs, and in the colours of whatever it stands in. */
export const answerFieldClass =
  'w-full rounded-lg border border-input bg-field px-4 text-lg text-(--inq-answer-color,var(--foreground)) outline-offset-0 placeholder:text-muted-foreground'

export const answerTileClass = (isChosen: boolean): string =>
  cn(
    'rounded-lg border text-lg transition-colors',
    isChosen
      ? 'border-primary bg-primary-tint text-foreground'
      : 'border-input/60 bg-field text-(--inq-answer-color,var(--foreground)) hover:border-input hover:bg-muted',
  )
