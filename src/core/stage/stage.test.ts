/*
 * Drives a real stage without its pointer hook: gestures are called by hand, with plain objects in
 * place of events, and what the stage would store is gathered in a list. The helpers build
 * elements of one size and a stage over a view of 1000 by 600. The other tests check the plain
 * functions for pacing, zooming and walking by numbers.
 */
import { expect, it, vi } from 'vitest'
import type { KeptChange } from '#core/live/keptChange.ts'
import { pauseFor, placeOn, type TimedPoint, thinned } from './pointerTraffic.ts'
import { moveSelection } from './selectTool.ts'
import { openStage, type StageElement, type StageOptions } from './stage.ts'
import { openStageView } from './stageView.ts'
import { fitted, toBoard, wheelFactor, zoomedTo } from './view.ts'
import { isWalking, walk } from './walk.ts'

interface Item extends StageElement {
  group?: string
}
const item = (id: string, x: number, more: object = {}): Item => ({
  id,
  x,
  y: 0,
  width: 100,
  height: 50,
  rotation: 0,
  ...more,
})

/**
 * Changes are noted but never applied to the elements, so each later gesture or nudge starts from
 * the first places again.
 */
function stageOf(elements: Item[], more: Partial<StageOptions<Item>> = {}) {
  const changes: KeptChange<Item>[] = []
  const view = openStageView()
  view.size.set({ width: 1000, height: 600 })
  const stage = openStage<Item>(view, () => ({
    elements,
    mayEdit: true,
    // One entry for each call, so the length of the list is the number of undo steps.
    onChange: (change) => changes.push(change),
    ...more,
  }))
  const moved = () => changes.map(({ changed }) => Object.fromEntries(changed ?? []))
  return { stage, moved }
}
const event = (values: object = {}) => values as PointerEvent

it('moves a selection as one change, with its group and all that it carries', () => {
  const elements = [
    item('frame', 0),
    item('inside', 10),
    item('a', 400, { group: 'g' }),
    item('b', 600, { group: 'g' }),
    item('locked', 800, { group: 'g' }),
  ]
  const { stage, moved } = stageOf(elements, {
    groupOf: ({ group }) =>
      elements.flatMap((each) => (group && each.group === group ? each.id : [])),
    isLocked: ({ id }) => id === 'locked',
    carriedBy: (some) => (some.some(({ id }) => id === 'frame') ? ['inside'] : []),
  })
  // The group of 'a' brings 'b' and 'locked' into the selection. The gesture then drops 'locked'
  // for its lock and adds 'inside', which the frame carries.
  stage.select(['frame', 'a'])
  const gesture = moveSelection(stage, elements[0]!, { x: 5, y: 5 })
  // Ctrl switches snapping off, so the offset is exactly 25 - 5 = 20 across and 305 - 5 = 300
  // down.
  gesture.move!({ x: 25, y: 305 }, event({ ctrlKey: true }))
  expect(stage.live.shown(elements[1]!)).toMatchObject({ x: 30, y: 300 })
  gesture.end!({ x: 25, y: 305 }, event())
  expect(moved()).toEqual([
    {
      frame: { x: 20, y: 300 },
      inside: { x: 30, y: 300 },
      a: { x: 420, y: 300 },
      b: { x: 620, y: 300 },
    },
  ])

  // The same gesture goes on after its end, to show that a cancelled drag writes nothing.
  gesture.move!({ x: 99, y: 99 }, event())
  gesture.cancel!()
  expect(moved()).toHaveLength(1)
  // The very same object, not an equal one: no offset is left on it.
  expect(stage.live.shown(elements[1]!)).toBe(elements[1])
})

it('makes one step of many presses on an arrow, and none where people only look', () => {
  // Holds back the pause that would end a run of presses, so that only the calls below can end it.
  vi.useFakeTimers()
  const { stage, moved } = stageOf([item('a', 0), item('b', 200)])
  stage.select(['a'])
  // Five steps of 1 across and one of 10 down add up to a single offset of 5 and 10.
  for (let i = 0; i < 5; i++) stage.nudge(1, 0)
  stage.nudge(0, 10)
  expect(moved()).toEqual([])
  // Whoever goes on to the next one has finished with this.
  stage.select(['b'])
  expect(moved()).toEqual([{ a: { x: 5, y: 10 } }])
  // An undo that follows at once has to find them as a step.
  stage.nudge(0, 1)
  stage.settle()
  expect(moved()).toHaveLength(2)

  const looking = stageOf([item('a', 0)], { mayEdit: false })
  looking.stage.select(['a'])
  looking.stage.nudge(1, 0)
  // A late write would come from a timer, so any that is waiting has to run before the list is
  // checked.
  vi.runAllTimers()
  vi.useRealTimers()
  expect(looking.moved()).toEqual([])
})

it('enlarges around the pointer, as far as the limits go', () => {
  const view = { x: 30, y: -20, zoom: 0.5 }
  const at = { x: 400, y: 300 }
  const limits = { least: 0.1, most: 5 }
  // 0.8 lies within the limits and is kept; 50 is cut to 5. The point below the pointer must stay
  // put in both cases.
  for (const zoom of [0.8, 50]) {
    const next = zoomedTo(view, zoom, at, limits)
    expect(next.zoom).toBe(Math.min(zoom, 5))
    expect(toBoard(next, at).x).toBeCloseTo(toBoard(view, at).x)
  }
  // A box without width has no zoom that fits it; the view's own fit then falls back to the
  // origin.
  expect(fitted({ x: 0, y: 0, width: 0, height: 5 }, { width: 100, height: 100 })).toBeUndefined()
  const wheel = (deltaY: number, deltaX = 0) =>
    wheelFactor({ deltaX, deltaY, deltaMode: 0 } as WheelEvent)
  expect(wheel(-120)).toBe(1.1)
  expect(wheel(120)).toBe(0.9)
  // A turn that goes mostly sideways doesn't zoom.
  expect(wheel(3, 40)).toBe(1)
  // A trackpad reports one step in many small ones.
  expect(wheel(-4) ** 25).toBeCloseTo(1.1)
  const spread = { deltaX: 0, deltaY: -7, deltaMode: 0, ctrlKey: true } as WheelEvent
  expect(wheelFactor(spread) ** 10).toBeCloseTo(2, 1)
})

it('keeps twenty pointers within what a connection may carry, and draws them as they moved', () => {
  for (const [people, moving] of [
    [2, 2],
    [20, 5],
    [20, 20],
  ] as const) {
    // Two people who both move would need only 20 ms, so the floor of 50 holds and 80 deliveries a
    // second go out. Twenty of twenty wait 2000 ms and come to exactly 200.
    expect((people * moving * 1000) / pauseFor(people, moving)).toBeLessThanOrEqual(200)
  }
  // A straight way at even speed, a point every 10 ms, the last at 1990. Points between those that
  // are kept can thus be found exactly: 1000 ms is at 100.
  const path = Array.from({ length: 200 }, (_, i): TimedPoint => [i, 2 * i, 10 * i])
  const sent = thinned(path)
  expect(sent.length).toBeLessThan(30)
  expect([sent[0], sent.at(-1)]).toEqual([path[0], path[199]])
  const half = placeOn(sent, 1000)
  expect(half.at.x).toBeCloseTo(100)
  expect(placeOn(sent, 5000)).toEqual({ at: { x: 199, y: 398 }, isDone: true })
})

it('goes from one element to the next by keyboard, a group at a time, and shows it', () => {
  const elements = [
    item('a', 0),
    item('b', 200, { group: 'g' }),
    item('c', 400, { group: 'g' }),
    item('far', 5000),
  ]
  const { stage } = stageOf(elements, {
    groupOf: ({ group }) =>
      elements.flatMap((each) => (group && each.group === group ? each.id : [])),
  })
  // The view stays where it is, as the glide is only recorded; 'far' is out of sight for the whole
  // test.
  const reveal = vi.spyOn(stage.view, 'animateTo').mockReturnValue()
  const press = (key: string, shiftKey = false) =>
    walk(stage, elements, { key, shiftKey } as KeyboardEvent)?.place
  // The second press lands on 'b' and selects its whole group, so the third passes over 'c' and
  // says 4.
  expect([press('Tab'), press('Tab')]).toEqual(['1 of 4', '2 of 4'])
  expect([...stage.selected.get()]).toEqual(['b', 'c'])
  expect(reveal).not.toHaveBeenCalled()
  expect(press('Tab')).toBe('4 of 4')
  // The middle of 'far', at 5050 and 25, is brought to the middle of the view, at 500 and 300.
  expect(reveal).toHaveBeenCalledWith({ x: 500 - 5050, y: 300 - 25, zoom: 1 }, 200)
  // Past the last it starts over, and with Shift it goes from the first back to the last.
  expect([press('Tab'), press('Tab', true), press('Home')]).toEqual(['1 of 4', '4 of 4', '1 of 4'])
  expect(isWalking(stage)).toBe(true)
  // A selection made by other means ends the walk.
  stage.select(['far'])
  expect(isWalking(stage)).toBe(false)
})
