// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { usePlayer } from './usePlayer.ts'

// The expected way depends on the number being read before the rule is tried: 1500.5 is greater
// than 1000, so "why" is skipped and "last" comes next.
it('goes the way that the server finds, whichever way a number is written', () => {
  const question = (id: string, type: string) => ({ id, type, title: id, required: true })
  const questions = [
    question('metres', 'number'),
    question('why', 'short_text'),
    question('last', 'short_text'),
  ]
  const condition = { questionId: 'metres', operator: 'greater_than', value: '1000' }
  const rule = { id: 'r', matchType: 'all', action: 'skip', targetId: 'why' }
  const logic_rules = { rules: [{ ...rule, conditions: [condition] }] }
  const { result } = renderHook(() =>
    usePlayer({ form: { questions, logic_rules }, onStep: () => {} }),
  )
  act(() => result.current.answer('1,500.5'))
  // Advancing works the way out anew from the answer just given, with the same number that
  // validation gets, not the typed text.
  act(() => result.current.advance())
  expect(result.current.question?.id).toBe('last')
})
