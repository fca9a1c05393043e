import { expect, it } from 'vitest'
import { expandPromptVariables } from './expandPromptVariables.ts'
import { insertPrompt } from './insertPrompt.ts'

it('fills in the variables of a prompt, and says which had no value', () => {
  const { text, ...names } = expandPromptVariables(
    '{{ PAGE_TITLE }}: {{selection}}{{selection}} {{else}} {{date}} {{time}}',
    { pageTitle: 'Plan $& {{date}}', now: new Date(2025, 1, 3, 9, 5) },
  )
  expect(text).toBe('Plan $& {{date}}: (no marked text)(no marked text) {{else}} 2025-02-03 09:05')
  expect(names).toEqual({
    usedVariables: ['page_title', 'selection', 'date', 'time'],
    missingVariables: ['selection'],
  })
})

it.each([
  ['the slash that asked for it', 'Now / and on', { slashAt: 4 }, 'Now P and on'],
  ['what is marked', 'Now that', { selection: { start: 4, end: 8 } }, 'Now P'],
  ['the line below, out of sight', 'Now', {}, 'Now\nP'],
])('puts a prompt in the place of %s', (_, text, place, expected) => {
  expect(insertPrompt(text, 'P', place).text).toBe(expected)
})
