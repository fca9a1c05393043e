/*
 * Tests two ways in which windows and the database can disagree about a text. In the first test
 * two people type into the same list and table, partly while one is offline, and both screens must
 * end up with each word exactly once. In the second a document is locked while a word is still on
 * its way to the server, and the word must be neither stored unasked nor lost. Both prepare their
 * documents through the database client and then work through the browser.
 */
import { expect, it } from 'vitest'
import { clientOf, openAs, openBrowser, type Traveller } from '../ground/journey.ts'

const { url, signUp } = openBrowser()

const line = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const cell = (text: string) => ({ type: 'tableCell', content: [line(text)] })

/** Opens a page of the notes app by its link, whichever workspace was open last. */
async function openPage(someone: Traveller, pageId: string) {
  await openAs(someone, 'orvane')
  await someone.page.goto(`${url}/jotwell/${pageId}`)
  const text = someone.page.getByRole('textbox', { name: 'Page text' })
  await text.waitFor()
  return text
}

it('has every word once that two people type into one list and table, also without a connection', async () => {
  const people = [await signUp('Ann Writer'), await signUp('Ben Writer')] as const
  const db = await clientOf(people[0])
  // Gives an empty string while no workspace is there yet, which the poll below waits out before
  // the id is used.
  const first = async () => (await db.from('workspaces').select('id').limit(1)).data?.[0]?.id ?? ''
  await expect.poll(first).not.toBe('')
  const workspace_id = await first()
  const { email } = people[1]
  const invitation = { workspace_id, email, role: 'editor' }
  const { data: invited } = await db
    .from('workspace_invitations')
    .insert(invitation)
    .select('token')
    .single()
  const theirs = await clientOf(people[1])
  await theirs.rpc('accept_workspace_invitation', { p_token: invited!.token })

  // The blank at the end of each text, here and in the cells, keeps a word typed there apart from
  // what stood before it.
  const items = ['One', 'Two', 'Three'].map((text) => ({
    type: 'listItem',
    content: [line(`${text} `)],
  }))
  const rows = [1, 2].map((n) => ({ type: 'tableRow', content: [cell(`a${n} `), cell(`b${n} `)] }))
  const content = [
    { type: 'bulletList', content: items },
    { type: 'table', content: rows },
  ]
  const { data } = await db
    .from('pages')
    .insert({ workspace_id, title: 'Plan', content_tiptap: { type: 'doc', content } as never })
    .select('id')
    .single()
  const texts = await Promise.all(people.map((each) => openPage(each, data!.id)))

  const words: string[] = []
  // Places count the paragraphs of the whole page: the list has 0 to 2, the first table row 3 and
  // 4, the second 5 and 6. So place 4 is the cell b1 and place 6 is b2.
  const write = async (who: 0 | 1, place: number) => {
    const { page } = people[who]
    await texts[who]!.locator('p').nth(place).click()
    await page.keyboard.press('End')
    for (let i = 0; i < 4; i++) {
      // The number comes from the list that both writers share, and nothing is awaited before the
      // word is added to it, so no two words are alike: x0z, then perhaps y1z.
      const word = `${'xy'[who]}${words.length}z`
      words.push(word)
      await page.keyboard.type(`${word} `, { delay: 30 })
    }
  }
  await Promise.all([write(0, 0), write(1, 0)])
  // Different cells at the same time, after the same list item before. The two rounds without a
  // connection use one item and one cell for both.
  await Promise.all([write(0, 3), write(1, 6)])
  await people[1].page.context().setOffline(true)
  await Promise.all([write(0, 1), write(1, 1)])
  await Promise.all([write(0, 4), write(1, 4)])
  await people[1].page.context().setOffline(false)

  const found = async (who: 0 | 1) => {
    // Paragraphs are joined with a blank, or the last word of one would melt into the first of the
    // next. A lost word then counts 0 and a doubled one 2.
    const shown = (await texts[who]!.locator('p').allTextContents()).join(' ').split(/\s+/)
    return words.map((word) => shown.filter((each) => each === word).length)
  }
  const once = words.map(() => 1)
  await expect.poll(() => found(0), { timeout: 60_000 }).toEqual(once)
  await expect.poll(() => found(1), { timeout: 60_000 }).toEqual(once)
})

it('closes a document in an open window as soon as a colleague locks it', async () => {
  const ann = await signUp('Ann Locked')
  const db = await clientOf(ann)
  const first = async () => (await db.from('workspaces').select('id').limit(1)).data?.[0]?.id ?? ''
  await expect.poll(first).not.toBe('')
  const content = { type: 'doc', content: [line('The offer')] }
  const { data } = await db
    .from('scrivana_documents')
    .insert({ workspace_id: await first(), title: 'Offer', content } as never)
    .select('id')
    .single()
  const { page } = ann
  await openAs(ann, 'orvane')
  await page.goto(`${url}/scrivana/${data!.id}`)
  const text = page.getByRole('textbox', { name: 'Document text' })
  await text.click()
  await page.keyboard.press('End')
  await page.keyboard.type(' holds')
  const lock = (is_locked: boolean) =>
    db.from('scrivana_documents').update({ is_locked }).eq('id', data!.id)
  // The first words have to be stored before saving is slowed down, so that only the next word is
  // caught by the lock.
  await page.getByText('Saved', { exact: true }).waitFor()

  // A word that is typed before the lock has reached the window.
  await page.route('**/rpc/save_scrivana_text', (route) => setTimeout(() => route.continue(), 1500))
  // Its save is held back for a second and a half, which lets the lock reach the database first.
  await page.keyboard.type(' still')
  await lock(true)
  await expect.poll(() => text.getAttribute('contenteditable')).toBe('false')
  await page.getByRole('button', { name: 'Save it' }).waitFor()
  await lock(false)
  await expect.poll(() => text.getAttribute('contenteditable')).toBe('true')
  // Searching the document as JSON finds a phrase only when it stands in one piece of text, so
  // "The offer holds still" also shows that the word came back to its place.
  const stored = async () =>
    JSON.stringify((await db.from('scrivana_documents').select('content').single()).data)
  // Unlocking alone must not store the word; that takes the button.
  expect(await stored()).not.toContain('still')
  await page.getByRole('button', { name: 'Save it' }).click()
  await expect.poll(stored).toContain('The offer holds still')
})
