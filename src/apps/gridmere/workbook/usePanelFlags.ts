import { useMemo, useState } from 'react'

/** Which dialogs and panels of the tab are open, by their names. */
export function usePanelFlags() {
  const [flags, setFlags] = useState<Readonly<Record<string, boolean>>>({ findReplace: false })
  const actions = useMemo(() => {
    const setOpen = (name: string, isOpen: boolean) =>
      setFlags((held) => (Boolean(held[name]) === isOpen ? held : { ...held, [name]: isOpen }))
    return {
      setOpen,
      open: (name: string) => setOpen(name, true),
      close: (name: string) => setOpen(name, false),
      toggle: (name: string) => setFlags((held) => ({ ...held, [name]: !held[name] })),
    }
  }, [])
  return useMemo(
    () => ({ ...actions, isOpen: (name: string) => flags[name] === true }),
    [actions, flags],
  )
}

export type PanelFlags = ReturnType<typeof usePanelFlags>
