import { type ComponentProps, createContext, use } from 'react'

/** Whether Tab stops at this card. Without a value there is nothing to open, as below a dragging pointer. */
export const TabStopContext = createContext<boolean | undefined>(undefined)

/**
 * What a card is called, and the button that opens it. The card itself takes a click anywhere, but is no
 * button: it would swallow those inside it for whoever has it read aloud.
 */
export function CardTitle(props: ComponentProps<'span'>) {
  const isTabStop = use(TabStopContext)
  if (isTabStop === undefined) return <span {...props} />
  return (
    // biome-ignore lint/a11y/useSemanticElements: a real one can't end its text after two lines.
    <span {...props} role="button" tabIndex={isTabStop ? 0 : -1} data-card-title />
  )
}
