// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { forgetOtherLists, useListState } from './keptInList.ts'

const openList = () => renderHook(() => useListState('search', ''))

it('keeps what a list was searched for while one of its records is open, and not beyond another list', () => {
  history.pushState(null, '', '/pactora/contracts')
  const list = openList()
  act(() => list.result.current[1]('lease'))
  list.unmount()
  history.pushState(null, '', '/pactora/contracts/42')
  history.pushState(null, '', '/pactora/contracts')
  const again = openList()
  expect(again.result.current[0]).toBe('lease')
  again.unmount()

  history.pushState(null, '', '/pactora/clauses')
  expect(openList().result.current[0]).toBe('')
  forgetOtherLists()
  history.pushState(null, '', '/pactora/contracts')
  expect(openList().result.current[0]).toBe('')
})
