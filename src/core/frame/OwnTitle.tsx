import { createContext, type ReactNode, use } from 'react'
import { createPortal } from 'react-dom'

/** The place of the title in the title bar, while the view in front leaves it free. */
export const TitlePlaceContext = createContext<HTMLElement | null>(null)

/**
 * The heading of a screen whose view is listed with `ownsTitle`. It stands where the names of all other
 * views stand, so that nothing moves from one to the next.
 */
export function OwnTitle({ children }: { children: ReactNode }) {
  const place = use(TitlePlaceContext)
  return place && createPortal(<h1 className="truncate font-semibold">{children}</h1>, place)
}
