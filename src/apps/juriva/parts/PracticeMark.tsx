/*
 * Renders a note above the sample data and, for those who may edit, a button that leads to
 * `matters/new`.
 */
import { useFrame } from '#core/frame/useFrame.ts'
import { SampleMark } from '#core/live/SampleMark.tsx'
import { Button } from '#core/ui/Button.tsx'
import { useJuriva } from './useJuriva.ts'

/** Stands above the sample practice, with the way to one's own. */
export function PracticeMark() {
  const { isSample, canEdit } = useJuriva()
  const { open } = useFrame()
  // `isSample` is also false while it isn't known yet whether the practice has begun, so the note
  // doesn't flash up early.
  if (!isSample) return null
  return (
    <SampleMark className="mb-0 shrink-0">
      {canEdit && (
        <>
          Your own practice begins with its first matter.{' '}
          <Button
            variant="ghost"
            size="sm"
            className="finger-room h-auto px-1 py-0 underline"
            onClick={() => open('matters/new')}
          >
            Open it
          </Button>
        </>
      )}
    </SampleMark>
  )
}
