import { type ReactNode, startTransition, useEffect, useState } from 'react'

/**
 * Panels further down the page. They are drawn, and drawn again for other figures, once what stands above them shows,
 * and give way to whatever somebody does meanwhile. One inside another waits for it.
 */
export function Later({ children }: { children: ReactNode }) {
  const [shown, setShown] = useState<ReactNode>()
  useEffect(() => startTransition(() => setShown(children)), [children])
  return shown
}
