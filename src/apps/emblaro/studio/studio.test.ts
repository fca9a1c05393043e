// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { defaultIconStyle, iconBackgroundStyle, useIconStyles } from './iconStyles.ts'
import { studioHandler } from './useStudioShortcuts.ts'

it('lays an icon’s own look over that of all, until a preset begins anew', () => {
  // Every change has an act of its own, so that result.current is read again after the render
  // before it.
  const { result } = renderHook(() => useIconStyles())
  act(() => result.current.updateIconStyle('jotwell', { opacity: 0.5 }))
  act(() => result.current.updateGlobalStyle({ strokeWidth: 2 }))
  // The line width arrives although it was set after the icon's own opacity: looks are merged when
  // asked for, not when stored.
  expect(result.current.getStyleForIcon('jotwell')).toMatchObject({ opacity: 0.5, strokeWidth: 2 })
  expect(result.current.getStyleForIcon('fiscora')).toMatchObject({ opacity: 1, strokeWidth: 2 })
  act(() => result.current.applyPreset({ id: 'a', label: 'A', config: { cornerRadius: 1 } }))
  expect(result.current.perIconOverrides).toEqual({})
  // The preset names just the corners, so the width of 2 survives; the icon's own look does not.
  expect(result.current.globalStyle).toMatchObject({ cornerRadius: 1, strokeWidth: 2 })
})

it('draws the ground that a look names', () => {
  const ground = (changed: object) =>
    iconBackgroundStyle({ ...defaultIconStyle, cornerRadius: 12, ...changed }, 'red')
  // A squircle adds 4 to the radius of 12.
  expect(ground({ backgroundShape: 'squircle' })?.borderRadius).toBe('16px')
  expect(ground({ backgroundShape: 'circle' })?.borderRadius).toBe('50%')
  // The mode's own ground wins over the app's red.
  expect(ground({ colorMode: 'mono-dark' })?.background).toBe('rgba(255,255,255,0.1)')
  expect(ground({ backgroundShape: 'none' })).toBeUndefined()
  expect(ground({ backgroundFill: false })).toBeUndefined()
})

it('leaves what is typed to the field', () => {
  const field = document.createElement('input')
  // Sends a real event, since its target is set by dispatching. Listeners run before dispatchEvent
  // returns, so the handler is known by then.
  const asked = (key: string, more: KeyboardEventInit = {}, target: Element = document.body) => {
    let handler: string | undefined
    target.addEventListener(
      'keydown',
      (event) => (handler = studioHandler(event as KeyboardEvent)),
      {
        once: true,
      },
    )
    target.dispatchEvent(new KeyboardEvent('keydown', { key, ...more }))
    return handler
  }
  expect(asked('n', { ctrlKey: true }, field)).toBe('onNewLogo')
  // With Shift the key is a capital N, which the table of lower-case letters does not have.
  expect(asked('N', { ctrlKey: true, shiftKey: true })).toBeUndefined()
  expect(asked('Backspace')).toBe('onDelete')
  expect(asked('Backspace', {}, field)).toBeUndefined()
})
