/*
 * Shows a short checklist whose ticks are worked out from the workspace's counts, with no progress
 * stored anywhere. Each step is a button that hands its place to onOpen. Once all are done the
 * card draws nothing, while hiding it earlier is left to the caller through onDismiss.
 */
import { Circle, CircleCheck, X } from 'lucide-react'
import { Card } from '#core/ui/Card.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import type { Counts } from '../records/figures.ts'

interface OnboardingProps {
  counts: Counts
  onOpen: (place: string) => void
  onDismiss: () => void
}

/**
 * True as soon as one status has a count above zero; missing counts are passed over.
 */
const any = (counted: Counts['candidates']) => Object.values(counted).some(Boolean)

/** The way to the first result. */
export function Onboarding({ counts, onOpen, onDismiss }: OnboardingProps) {
  // The place is also the key of the list item, so no two steps may share one. An invitation
  // proves that there was an assessment, so the second step stays done when the count of
  // assessments, which the dashboard labels as active, falls back to 0.
  const steps = [
    { label: 'Take a ready-made test, or write one', place: 'templates', isDone: counts.tests > 0 },
    {
      label: 'Make an assessment of it',
      place: 'assessment-builder',
      isDone: counts.assessments > 0 || any(counts.invitations),
    },
    { label: 'Add candidates', place: 'candidates', isDone: any(counts.candidates) },
    { label: 'Invite them', place: 'invitations', isDone: any(counts.invitations) },
  ]
  if (steps.every(({ isDone }) => isDone)) return null
  return (
    <Card className="relative shrink-0">
      <h2 className="mb-3 font-medium">Your first assessment</h2>
      <IconButton
        icon={X}
        label="Dismiss"
        size="icon-sm"
        className="absolute top-3 right-3"
        onClick={onDismiss}
      />
      <ol className="flex flex-wrap gap-x-8 gap-y-2">
        {steps.map(({ label, place, isDone }) => (
          <li key={place}>
            <button
              type="button"
              onClick={() => onOpen(place)}
              className="finger-room flex items-center gap-2 hover:underline"
            >
              {isDone ? (
                <CircleCheck aria-label="Done" className="size-4 text-success" />
              ) : (
                <Circle aria-hidden className="size-4 text-muted-foreground" />
              )}
              {label}
            </button>
          </li>
        ))}
      </ol>
    </Card>
  )
}
