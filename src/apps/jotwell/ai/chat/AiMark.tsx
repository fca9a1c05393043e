import { Sparkles } from 'lucide-react'

/** The assistant's sign. */
export const AiMark = () => (
  <span className="grid size-5 shrink-0 place-items-center rounded-md bg-primary-tint text-primary">
    <Sparkles aria-hidden className="size-3" />
  </span>
)
