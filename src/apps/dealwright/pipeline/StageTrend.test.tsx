/*
 * Renders the line for short runs of counts: a single count draws nothing, and otherwise the first
 * and last count decide the color.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, it } from 'vitest'
import { StageTrend } from './StageTrend.tsx'

it.each([
  { counts: [3], shows: /^$/ },
  { counts: [0, 2, 4], shows: /points="0,15 24,8 48,1".*#10b981/ },
  { counts: [4, 0], shows: /points="0,1 48,15".*#ef4444/ },
  { counts: [0, 0], shows: /points="0,15 48,15".*#6b7280/ },
])('draws the deals of $counts', ({ counts, shows }) => {
  expect(renderToStaticMarkup(<StageTrend counts={counts} />)).toMatch(shows)
})
