/*
 * Checks the graph functions on tiny drawings written as strings, and the run analytics on the
 * sample data. Each letter is a node and each pair of letters a connection, so a whole graph fits
 * in one call and the expected values are exact positions or numbers.
 */
import { expect, it } from 'vitest'
import {
  alignNodes,
  autoLayoutWorkflow,
  computeExecutionOrder,
  diffWorkflows,
  validateWorkflow,
} from './graph.ts'
import { computeRunAnalytics } from './runAnalytics.ts'
import { sampleRuns, sampleWorkflows } from './samples.ts'
import type { RunnelNode } from './workflow.ts'

/**
 * Configured and named after its id, so a test sees only the problems it sets up itself.
 */
const node = (id: string, type = 'action-filter', x = 0, y = 0): RunnelNode => ({
  id,
  type,
  label: id,
  position: { x, y },
  config: {},
  isConfigured: true,
})
const nodes = (ids: string) => [...ids].map((id) => node(id))
const lines = (...pairs: string[]) =>
  pairs.map((pair) => ({ id: pair, sourceId: pair[0]!, targetId: pair[1]! }))
/**
 * Gives the [x, y] pairs in the order of the ids, not of the columns.
 */
const places = (ids: string, ...pairs: string[]) =>
  autoLayoutWorkflow(nodes(ids), lines(...pairs)).map(({ position: { x, y } }) => [x, y])

it('arranges nodes in columns, cycles at the end', () => {
  expect(places('')).toEqual([])
  expect(places('a')).toEqual([[100, 260]])
  expect(places('abc', 'ab', 'bc')).toEqual([
    [100, 260],
    [440, 260],
    [780, 260],
  ])
  // b and c share the second column, 140 apart and centred on 300 by their height of 240.
  expect(places('abc', 'ab', 'ac').slice(1)).toEqual([
    [440, 180],
    [440, 320],
  ])
  // No node is free of incoming lines, so the layout starts at a, and the line from c back to a is
  // ignored.
  expect(places('abc', 'ab', 'bc', 'ca')).toEqual([
    [100, 260],
    [440, 260],
    [780, 260],
  ])
  // Only a can be placed by counting; b and c wait for each other and land together in the last
  // column.
  expect(places('abc', 'bc', 'cb')).toEqual([
    [100, 260],
    [440, 180],
    [440, 320],
  ])
})

it('runs from the triggers on, and leaves no node out', () => {
  // x comes first in the list but no trigger leads to it, so it is numbered last. y is reached
  // from both triggers and counted once.
  const all = [node('x'), node('t', 'trigger-schedule'), node('u', 'trigger-app-event'), node('y')]
  const order = computeExecutionOrder(all, lines('ty', 'uy'))
  expect([...order]).toEqual([
    ['t', 1],
    ['u', 2],
    ['y', 3],
    ['x', 4],
  ])
  expect(computeExecutionOrder([], []).size).toBe(0)
})

it('says what is missing', () => {
  expect(validateWorkflow([], [])).toEqual([])
  // A lone node brings no warning about being unconnected, so two messages are expected and not
  // three.
  const open = { ...node('a'), isConfigured: false }
  expect(validateWorkflow([open], []).map(({ message }) => message)).toEqual([
    'Workflow has no trigger node',
    '"a" needs configuration',
  ])
})

it('puts chosen nodes in line and compares versions by what they say', () => {
  const row = [
    node('a', undefined, 0, 10),
    node('b', undefined, 35, 30),
    node('c', undefined, 200, 0),
  ]
  const chosen = new Set(['a', 'b', 'c'])
  const xs = alignNodes(row, chosen, 'distribute-h').map(({ position }) => position.x)
  // The ends stay at 0 and 200, and b moves from 35 to the middle.
  expect(xs).toEqual([0, 100, 200])
  // The mean of 10, 30 and 0 is about 13.3, which snap takes to 20.
  expect(alignNodes(row, chosen, 'horizontal').map(({ position }) => position.y)).toEqual([
    20, 20, 20,
  ])
  const version = { nodes: row, connections: [] }
  // Only positions differ here, so all five lists of the comparison must be empty.
  const moved = { nodes: alignNodes(row, chosen, 'horizontal'), connections: [] }
  expect(Object.values(diffWorkflows(moved, version)).flat()).toEqual([])
})

it('sums up the sample runs', () => {
  const sums = computeRunAnalytics(sampleRuns, sampleWorkflows, '7d')
  expect(sums).toMatchObject({
    total: 3,
    success: 2,
    failed: 1,
    successRate: 67,
    avgDuration: 1500,
  })
  // The counts add up to the three runs in the total.
  expect(sums.durationBuckets.map(({ count }) => count)).toEqual([0, 0, 1, 2, 0])
  expect(sums.perWorkflow.map(({ runs, successRate }) => [runs, successRate])).toEqual([
    [120, 100],
    [47, 96],
    [0, 0],
  ])
  // Without runs the average has to be 0, not the NaN of dividing zero by zero.
  expect(computeRunAnalytics([], [], '30d')).toMatchObject({ avgDuration: 0, statusDist: [] })
})
