import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useRef,
  useState,
} from 'react'

type Politeness = 'polite' | 'assertive'
type Announce = (message: string, politeness?: Politeness) => void

const AnnounceContext = createContext<Announce | undefined>(undefined)

const silence = { polite: '', assertive: '' }

/** Tells screen readers about changes that are only seen. */
export function LiveRegionAnnouncer({ children }: { children: ReactNode }) {
  const [texts, setTexts] = useState(silence)
  const clearing = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(clearing.current), [])

  const announce = useCallback<Announce>((message, politeness = 'polite') => {
    // A region is only read when its text changes, so the same message needs an empty one between.
    setTexts((current) => ({ ...current, [politeness]: '' }))
    requestAnimationFrame(() => setTexts((current) => ({ ...current, [politeness]: message })))
    clearTimeout(clearing.current)
    clearing.current = setTimeout(() => setTexts(silence), 5000)
  }, [])

  return (
    <AnnounceContext value={announce}>
      {children}
      <div role="status" aria-live="polite" aria-atomic="true" className="sr-only">
        {texts.polite}
      </div>
      <div role="alert" aria-live="assertive" aria-atomic="true" className="sr-only">
        {texts.assertive}
      </div>
    </AnnounceContext>
  )
}

/** Nothing outside the announcer. */
export const useAnnounce = () => useContext(AnnounceContext)
