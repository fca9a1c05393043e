// @vitest-environment jsdom
import { Editor } from '@tiptap/core'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BackendError } from '#core/data/errors.ts'
import type { RichDocument, RichNode } from '#lib/richText/document.ts'
import { extensionsOf } from '../extensions.ts'
import { moveBlockDown, moveBlockUp } from '../handle/blockActions.ts'
import { keepText, type TextStore } from './keepText.ts'
import type { StoredStep } from './typedSteps.ts'

const textOf = (text: string): RichDocument => ({
  type: 'doc',
  content: [{ type: 'paragraph', content: [{ type: 'text', text }] }],
})

const p = (text = ''): RichNode => ({
  type: 'paragraph',
  ...(text && { content: [{ type: 'text', text }] }),
})

/** A backend with one text, which can lose a request or the answer to one. */
function openStore(text: string | RichDocument) {
  let stored = { revision: 1, document: typeof text === 'string' ? textOf(text) : text }
  const history: StoredStep[][] = []
  let trouble: 'request' | 'answer' | undefined
  const since = (revision: number) => ({ ...stored, steps: history.slice(revision - 1).flat() })
  const store: TextStore = {
    read: async (revision) => since(revision),
    save: async (revision, document, steps) => {
      if (trouble === 'request') throw new TypeError('Failed to fetch')
      const isSaved = revision === stored.revision
      if (isSaved) {
        stored = { revision: revision + 1, document: structuredClone(document) }
        history.push(structuredClone(steps as StoredStep[]))
      }
      if (trouble === 'answer') throw new TypeError('Failed to fetch')
      return isSaved ? { isSaved, ...stored } : { isSaved, ...since(revision) }
    },
  }
  return {
    store,
    stored: () => stored,
    text: () =>
      JSON.stringify(stored.document)
        .match(/(?<="text":")[^"]*/g)
        ?.join('|'),
    lose: (what: typeof trouble) => {
      trouble = what
    },
  }
}

const editors: Editor[] = []
async function openWindow(store: TextStore) {
  const keeper = keepText(await store.read(0), store)
  const editor = new Editor({ extensions: extensionsOf(), content: keeper.content() })
  editors.push(editor)
  const leave = keeper.follow(editor)
  return {
    keeper,
    editor,
    leave,
    type: (at: number, text: string) => editor.commands.insertContentAt(at, text),
  }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  for (const editor of editors.splice(0)) editor.destroy()
})

it('merges what two windows write at once, and Undo takes back only what was typed here', async () => {
  const { store, stored, text } = openStore('The plan')
  const [one, other] = [await openWindow(store), await openWindow(store)]
  one.type(4, ' new')
  other.type(9, ' holds')
  await vi.advanceTimersByTimeAsync(600)
  expect(text()).toBe('The new plan holds')
  await one.keeper.catchUp(stored().revision)
  expect(one.editor.getText()).toBe('The new plan holds')
  other.editor.commands.undo()
  expect(other.editor.getText()).toBe('The new plan')
  expect(one.keeper.state()).toEqual({ status: 'saved' })
})

it('keeps a text that can’t be saved and tries again, also after its page was left', async () => {
  const { store, text, lose } = openStore('One')
  const { keeper, type, leave } = await openWindow(store)
  lose('request')
  type(4, ' two')
  leave()
  await vi.advanceTimersByTimeAsync(100)
  expect(keeper.state().status).toBe('failed')
  const draft = keeper.draft()!
  lose(undefined)
  await vi.advanceTimersByTimeAsync(2000)
  expect(text()).toBe('One two')
  expect(keeper.draft()).toBeUndefined()

  // The same draft, found on the device by the next window, adds nothing twice.
  const next = keepText(draft, store)
  const editor = new Editor({ extensions: extensionsOf(), content: next.content() })
  editors.push(editor)
  next.follow(editor)
  await vi.advanceTimersByTimeAsync(10)
  expect(text()).toBe('One two')
})

it('drops what its writer may not store any more, and shows what the others read', async () => {
  const { store, stored, text } = openStore('The plan')
  const colleague = await openWindow(store)
  const save = vi.fn(async () => {
    throw new BackendError('refused', 'You can’t change this page.')
  })
  const { keeper, editor, type } = await openWindow({ ...store, save })
  type(9, ' is mine')
  await vi.advanceTimersByTimeAsync(600)
  expect(keeper.state()).toMatchObject({ status: 'failed', isRefused: true })
  colleague.type(9, ' holds')
  await vi.advanceTimersByTimeAsync(600)
  await keeper.discard()
  expect([editor.getText(), text()]).toEqual(['The plan holds', 'The plan holds'])
  expect(keeper.draft()).toBeUndefined()
  save.mockClear()
  await keeper.catchUp(stored().revision)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(save).not.toHaveBeenCalled()
})

it('enters words into a text that was locked only at their writer’s wish', async () => {
  const { store, text } = openStore('The plan')
  let isLocked = true
  const lockable: TextStore = {
    ...store,
    save: async (...given) => {
      if (isLocked) throw Object.assign(new Error('This document is locked.'), { code: 'PT409' })
      return store.save(...given)
    },
  }
  const { keeper, type, leave } = await openWindow(lockable)
  type(9, ' holds')
  await vi.advanceTimersByTimeAsync(600)
  expect(keeper.state()).toMatchObject({ isRefused: true, isHeld: true })
  const draft = keeper.draft()!
  isLocked = false
  leave()
  await vi.advanceTimersByTimeAsync(60_000)
  const next = keepText(draft, lockable)
  await next.flush()
  expect([text(), next.state().status]).toEqual(['The plan', 'failed'])
  await next.release()
  expect([text(), next.state().status]).toEqual(['The plan holds', 'saved'])
})

it('has at once what several windows left unsaved, and stores it when it can', async () => {
  const { store, text, lose } = openStore('The plan')
  const windows = [await openWindow(store), await openWindow(store)]
  lose('request')
  windows[0]!.type(4, ' new')
  windows[1]!.type(9, ' holds')
  const [first, second] = windows.map(({ keeper }) => keeper.draft()!)
  const keeper = keepText(first!, store)
  const editor = new Editor({ extensions: extensionsOf(), content: keeper.content() })
  editors.push(editor)
  keeper.follow(editor)
  expect(keeper.join(second!)).toBe(true)
  expect(editor.getText()).toBe('The new plan holds')
  lose(undefined)
  await vi.advanceTimersByTimeAsync(5000)
  expect(text()).toBe('The new plan holds')
})

it('writes nothing twice when only the answer was lost', async () => {
  const { store, text, lose } = openStore('One')
  const { type } = await openWindow(store)
  lose('answer')
  type(4, ' two')
  await vi.advanceTimersByTimeAsync(600)
  type(8, ' three')
  lose(undefined)
  await vi.advanceTimersByTimeAsync(5000)
  expect(text()).toBe('One two three')
})

it.each([
  ['before it was stored', 1, 'Two'],
  ['after it was stored', 0, 'Two'],
  ['with its neighbours', 1, 'One'],
  ['with its neighbours, after it was stored', 0, 'One'],
])('has a deleted line once after Undo, in which a colleague wrote %s', async (_, sooner, from) => {
  const { store, stored, text } = openStore({
    type: 'doc',
    content: ['One', 'Two', 'Three'].map((each) => p(each)),
  })
  const people = [await openWindow(store), await openWindow(store)]
  const { editor } = people[0]!
  const start = from === 'One' ? 0 : 5
  editor.view.dispatch(editor.state.tr.delete(start, 10))
  people[1]!.type(9, ', typed')
  for (const who of [sooner, 1 - sooner]) await people[who]!.keeper.flush()
  await people[0]!.keeper.catchUp(stored().revision)
  expect(editor.getText()).toContain('Two, typed')
  editor.commands.undo()
  await people[0]!.keeper.flush()
  expect(text()).toBe('One|Two, typed|Three')
  editor.commands.redo()
  await people[0]!.keeper.flush()
  await people[1]!.keeper.catchUp(stored().revision)
  expect(people[1]!.editor.getText()).toContain('Two, typed')
})

it.each([0, 1])('leaves words deleted whose paragraph a colleague moves at once', async (first) => {
  const lines = ['One', 'Two long words', 'Three'].map((each) => p(each))
  const { store, stored, text } = openStore({ type: 'doc', content: lines })
  const people = [await openWindow(store), await openWindow(store)]
  const [{ editor: writer }, { editor: mover }] = people as [(typeof people)[0], (typeof people)[0]]
  writer.view.dispatch(writer.state.tr.delete(9, 14))
  // The line above goes down, so that this one goes up.
  mover.commands.setTextSelection(2)
  moveBlockDown.run(mover)
  for (const who of [first, 1 - first]) await people[who]!.keeper.flush()
  for (const { keeper } of people) await keeper.catchUp(stored().revision)
  expect(text()).toBe('Two words|One|Three')
  expect(writer.getText()).toBe(mover.getText())
})

/** The same numbers each time. */
const numbers = (seed: number) => () => {
  seed = (seed * 48_271) % 2_147_483_647
  return seed / 2_147_483_647
}

const list = (type: string, item: string): RichNode => ({
  type,
  content: ['one ', 'two ', 'three '].map((text) => ({ type: item, content: [p(text)] })),
})
const cells = (type: string) => ['left ', 'right '].map((text) => ({ type, content: [p(text)] }))
const table: RichNode = {
  type: 'table',
  content: ['tableHeader', 'tableCell', 'tableCell'].map((type) => ({
    type: 'tableRow',
    content: cells(type),
  })),
}

/** Every place at which a word can begin. */
function placesIn({ state }: Editor): number[] {
  const places: number[] = []
  state.doc.descendants((node, at) => {
    if (!node.isTextblock) return
    const text = node.textBetween(0, node.content.size, '', ' ')
    for (let i = 0; i <= text.length; i++) {
      if (i === 0 || text[i - 1] === ' ') places.push(at + 1 + i)
    }
  })
  return places
}

it.each([
  ['a paragraph', { type: 'doc', content: [p('The plan of the day ')] }],
  ['a list', { type: 'doc', content: [list('bulletList', 'listItem'), p()] }],
  ['to-dos', { type: 'doc', content: [list('taskList', 'taskItem'), p()] }],
  ['a table', { type: 'doc', content: [table, p()] }],
])('has every word of two people once, who write in %s at random', async (_, document) => {
  for (let seed = 1; seed <= 10; seed++) {
    const random = numbers(seed)
    const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)]!
    const { store, stored, lose } = openStore(document)
    const people = [await openWindow(store), await openWindow(store)]
    // Each word is one sign of its own, four times.
    const signs: string[] = []
    let deleted = ''
    const writing = ['', '']

    const actions: ((editor: Editor) => void)[] = [
      (editor) => editor.commands.enter(),
      (editor) => editor.commands.toggleBold(),
      (editor) => editor.commands.sinkListItem('listItem'),
      (editor) => editor.commands.liftListItem('listItem'),
      (editor) => editor.commands.toggleHeading({ level: 2 }),
      (editor) => editor.commands.addRowAfter(),
      (editor) => editor.commands.addColumnBefore(),
      (editor) => moveBlockUp.run(editor),
      (editor) => moveBlockDown.run(editor),
      (editor) => {
        const before = editor.getText()
        editor.commands.undo()
        const after = editor.getText()
        for (const sign of signs) {
          if (after.split(sign).length < before.split(sign).length) deleted += sign
        }
      },
      (editor) => {
        const { state, view } = editor
        const { $from } = state.selection
        const depth = Math.max(1, $from.depth - 1)
        const [from, to] = pick([
          [$from.start(), $from.end()],
          [$from.before(depth), $from.after(depth)],
        ])
        deleted += state.doc.textBetween(from, to)
        view.dispatch(state.tr.delete(from, to))
      },
    ]
    for (let turn = 0; turn < 150; turn++) {
      const who = random() < 0.5 ? 0 : 1
      const { editor, keeper } = people[who]!
      if (writing[who]) {
        // As typed: letter by letter, at the caret.
        const { state, view } = editor
        view.dispatch(state.tr.insertText(writing[who][0]!))
        writing[who] = writing[who].slice(1)
      } else {
        editor.commands.setTextSelection(pick(placesIn(editor)))
        if (random() < 0.3) pick(actions)(editor)
        else {
          const sign = String.fromCodePoint(0x4e00 + signs.length)
          signs.push(sign)
          writing[who] = `${sign.repeat(4)} `
        }
      }
      if (random() < 0.1) lose(pick(['request', 'answer', undefined, undefined]))
      await vi.advanceTimersByTimeAsync(random() * 400)
      if (random() < 0.2) await keeper.catchUp(stored().revision)
    }
    for (const [who, { editor }] of people.entries()) {
      editor.view.dispatch(editor.state.tr.insertText(writing[who]!))
    }
    lose(undefined)
    await vi.advanceTimersByTimeAsync(60_000)
    for (const { keeper } of people) await keeper.catchUp(stored().revision)

    const [one, other] = people.map(({ editor }) => editor.state.doc)
    expect(one!.toJSON()).toEqual(other!.toJSON())
    expect(one!.toJSON()).toEqual(stored().document)
    one!.check()
    const text = one!.textBetween(0, one!.content.size, ' ')
    const wrong = signs.filter(
      (sign) => !deleted.includes(sign) && text.split(sign.repeat(4)).length !== 2,
    )
    expect({ seed, wrong, twice: signs.filter((sign) => text.split(sign).length > 5) }).toEqual({
      seed,
      wrong: [],
      twice: [],
    })
    for (const { editor } of people) editor.destroy()
  }
})
