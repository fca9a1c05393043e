import { useRef, useState } from 'react'
import { openStage, type StageControl, type StageElement, type StageOptions } from './stage.ts'
import type { StageView } from './stageView.ts'

/** Opens a stage over an app's elements. `Stage` shows it. */
export function useStage<E extends StageElement>(
  view: StageView,
  options: StageOptions<E>,
): StageControl<E> {
  const latest = useRef(options)
  latest.current = options
  const [stage] = useState(() => openStage<E>(view, () => latest.current))
  return stage
}
