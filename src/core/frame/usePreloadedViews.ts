import { useEffect } from 'react'
import { whenAnswered } from '#core/data/whenAnswered.ts'
import type { ViewGroup } from './appViews.ts'

/** Brings the code of an app's views while the page is idle, so that each opens at once, also the first time. */
export function usePreloadedViews(groups: readonly ViewGroup[]): void {
  useEffect(() => {
    whenAnswered(() => {
      for (const { screen, tabs = [] } of groups.flatMap(({ views }) => views)) {
        screen?.preload?.()
        for (const tab of tabs) tab.screen.preload?.()
      }
    })
  }, [groups])
}
