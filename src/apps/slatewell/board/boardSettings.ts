import { deviceRecord } from '#core/data/deviceRecord.ts'
import { type SlideTransition, slideTransitions } from '#core/stage/slideTransition.ts'
import { isObject, readBoolean, readNumber, readObject, readOneOf, readText } from '#lib/read.ts'
import type { PenLook } from './drawingTools.ts'

type Switches = Record<string, boolean>

interface BoardSettings {
  /** Optional tools of the toolbar; what isn't named is as usual. */
  tools: Switches
  /** Panels of the rail; what isn't named is shown. */
  panels: Switches
  hasRulers: boolean
  hasGrid: boolean
  /** How one frame gives way to the next where a board is presented. */
  transition: SlideTransition
  pen: PenLook
}

const readSwitches = (stored: unknown): Switches =>
  Object.fromEntries(
    Object.entries(isObject(stored) ? stored : {}).filter(
      ([, value]) => typeof value === 'boolean',
    ),
  ) as Switches

/** How somebody works on boards on this device. */
export const boardSettings = deviceRecord<BoardSettings>({
  key: 'slatewell-board-settings',
  read(stored) {
    const { tools, panels, hasRulers, hasGrid, transition, pen } = readObject(stored)
    const { color, width, isTidy } = readObject(pen)
    return {
      tools: readSwitches(tools),
      panels: readSwitches(panels),
      hasRulers: readBoolean(hasRulers, false),
      hasGrid: readBoolean(hasGrid, true),
      transition: readOneOf(transition, slideTransitions, 'slide'),
      pen: {
        color: readText(color, 'hsl(var(--foreground))'),
        width: readNumber(width, 3),
        isTidy: readBoolean(isTidy, false),
      },
    }
  },
})

export const changeSettings = (change: Partial<BoardSettings>): void =>
  boardSettings.set({ ...boardSettings.get(), ...change })
