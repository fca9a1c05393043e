import type { Stage } from '#lib/deals/deal.ts'

/** A stage by its colour and name. */
export const StageMark = ({ stage }: { stage: Stage | undefined }) =>
  stage ? (
    <span className="inline-flex min-w-0 items-center gap-1.5">
      <span
        aria-hidden
        className="size-2 shrink-0 rounded-full"
        style={{ background: stage.color }}
      />
      <span className="truncate">{stage.name}</span>
    </span>
  ) : (
    '—'
  )
