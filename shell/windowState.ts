import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isObject, readBoolean, readNumber } from '#lib/read.ts'
import type { DesktopWindow, Rectangle } from './platform/platform.ts'

export interface WindowState {
  isMaximized: boolean
  x?: number
  y?: number
  width: number
  height: number
}

/** Remembers, from one start to the next, where the window was. */
export function createWindowState(userData: string, size: { width: number; height: number }) {
  const getWindowStatePath = () => join(userData, 'window-state.json')

  function loadWindowState(): WindowState {
    let stored: unknown
    try {
      stored = JSON.parse(readFileSync(getWindowStatePath(), 'utf8'))
    } catch {
      // No file yet, or a damaged one: the window opens as on a first start.
    }
    const { isMaximized, x, y, width, height } = isObject(stored) ? stored : {}
    return {
      isMaximized: readBoolean(isMaximized, true),
      ...(Number.isFinite(x) && Number.isFinite(y) ? { x: Number(x), y: Number(y) } : {}),
      width: readNumber(width, size.width),
      height: readNumber(height, size.height),
    }
  }

  function saveWindowState(win: DesktopWindow): void {
    // Such a window says neither whether it was maximized nor, on Windows, where it belongs.
    if (win.isMinimized() || win.isFullScreen()) return
    const { width, height } = loadWindowState()
    const state: WindowState = win.isMaximized()
      ? { isMaximized: true, width, height }
      : { isMaximized: false, ...win.bounds() }
    const path = getWindowStatePath()
    try {
      mkdirSync(dirname(path), { recursive: true })
      // Written beside and moved over, so that a crash in mid-write leaves the previous file.
      writeFileSync(`${path}.new`, JSON.stringify(state, null, 2))
      renameSync(`${path}.new`, path)
    } catch {
      // The window's place is not worth a complaint.
    }
  }

  return { getWindowStatePath, loadWindowState, saveWindowState }
}

export type WindowStateStore = ReturnType<typeof createWindowState>

/** Whether a window's corner would lie on a display that is attached now. */
export function isPositionVisible(x: number, y: number, displays: readonly Rectangle[]): boolean {
  return displays.some(
    (display) =>
      x >= display.x &&
      x < display.x + display.width &&
      y >= display.y &&
      y < display.y + display.height,
  )
}
