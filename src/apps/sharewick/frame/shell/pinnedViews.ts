import { useMemo } from 'react'
import { readList } from '#lib/read.ts'
import { type OfferedView, placeOf } from '../navigation/offeredViews.ts'
import { viewIcons } from '../navigation/viewIcons.ts'
import { readStored, useStoredValue } from '../useStoredValue.ts'
import type { PinnedView } from './PinnedViewItem.tsx'

const storageKey = 'sharewick-pinned-views'

const readPins = () =>
  readList(readStored(storageKey)).filter((key): key is string => typeof key === 'string')

/** A section with one open sub-tab is pinned as a whole. */
export const pinKeyOf = ({ key, subTabs }: OfferedView, slug: string | undefined) =>
  placeOf(key, subTabs.length > 1 ? slug : undefined)

/** The views that the user keeps at hand on this device; those that are not offered now are left out. */
export function usePinnedViews(views: OfferedView[]) {
  const [keys, setKeys] = useStoredValue(storageKey, readPins)
  const pins = useMemo(
    () =>
      keys.flatMap((key): PinnedView[] => {
        const [name, slug] = key.split('/')
        const view = views.find((offered) => offered.key === name)
        const subTab = view?.subTabs.find((tab) => tab.slug === slug)
        if (!view || (slug && !subTab)) return []
        const { label } = view
        return [{ key, view: { label, icon: viewIcons[view.key] }, subLabel: subTab?.label }]
      }),
    [keys, views],
  )
  return {
    pins,
    isPinned: (key: string) => keys.includes(key),
    togglePin: (key: string) =>
      setKeys(keys.includes(key) ? keys.filter((pinned) => pinned !== key) : [...keys, key]),
  }
}
