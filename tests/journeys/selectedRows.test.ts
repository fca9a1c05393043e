import type { Page } from 'playwright'
import { expect, it } from 'vitest'
import { bringTogether, clientOf, giveName, openBrowser } from '../ground/journey.ts'

const { url, arrive, signUp } = openBrowser(undefined, 'orvane')

const many = <Row>(row: (i: number) => Row) => Array.from({ length: 499 }, (_, i) => row(i))

/** Selects all rows of the list that is shown, and deletes what may go. */
async function deleteAll(page: Page, told: string, reason: string) {
  const readOn = page.getByRole('button', { name: 'Show more' })
  const count = () => page.getByRole('grid').getAttribute('aria-rowcount')
  await expect
    .poll(async () => {
      if (await readOn.isVisible()) await readOn.click()
      return Number(await count())
    })
    .toBeGreaterThan(500)
  await page.getByRole('checkbox', { name: 'Select all' }).click()
  const selection = page.getByRole('toolbar', { name: 'Selection' })
  await selection.getByRole('button', { name: /^Delete/ }).click()
  await page
    .getByRole('alertdialog')
    .getByRole('button', { name: /^Delete/ })
    .click()

  await page.getByText(told).waitFor()
  await page.getByText(reason).waitFor()
  expect(await page.locator('[data-sonner-toast]').count()).toBe(1)
  // What remains is still selected.
  await selection.getByText('1 selected').waitFor()
  await expect.poll(count).toBe('2')
}

it('deletes 499 of 500 selected rows, and says once which one stays and why', async () => {
  const [ann, ben] = [await signUp('Ann Many'), await signUp('Ben Editor')]
  const own = await clientOf(ann)
  const workspaces = async () => (await own.from('workspaces').select('id')).data?.[0]?.id
  await expect.poll(workspaces).toBeTruthy()
  const { data: signed } = await own
    .from('pactora_contracts')
    .insert({ workspace_id: (await workspaces())!, title: 'Cleaning' })
    .select('id')
    .single()
    .throwOnError()
  // As long as nobody else is there who could approve it.
  const outside = { p_day: '2026-01-05', p_how: 'Both directors, on paper' }
  await own
    .rpc('pactora_signed_elsewhere', { p_contract_ids: [signed.id], ...outside })
    .throwOnError()
  const { workspace_id, db } = await bringTogether(ann, ben)
  const lease = { workspace_id, title: 'Lease', is_locked: true }
  const letters = many((i) => ({ workspace_id, title: `Letter ${i}`, is_locked: false }))
  await db
    .from('scrivana_documents')
    .insert([lease, ...letters])
    .throwOnError()
  const contracts = many((i) => ({ workspace_id, title: `Draft ${i}` }))
  await db.from('pactora_contracts').insert(contracts).throwOnError()

  await ben.page.evaluate(
    (id) => localStorage.setItem('orvane-current-workspace-id', id),
    workspace_id,
  )
  await ben.page.goto(`${url}/scrivana/documents`)
  await deleteAll(
    ben.page,
    '499 documents deleted, 1 not',
    '“Lease” is locked. Unlock it to delete it.',
  )
  await ben.page.goto(`${url}/pactora/contracts`)
  await deleteAll(
    ben.page,
    '499 contracts deleted, 1 not',
    '“Cleaning”: Only admins delete a contract that was signed. Archive it instead.',
  )

  const { page } = ann
  await page.goto(`${url}/examora/templates`)
  await page.getByRole('button', { name: 'Numerical Reasoning', exact: true }).click()
  await page.getByRole('button', { name: 'Make an assessment' }).click()
  await page.getByRole('button', { name: 'Invite', exact: true }).click()
  await page.getByRole('textbox', { name: 'People' }).fill('Ida Berg, ida@outside.example')
  await page.getByRole('button', { name: 'Invite 1 person' }).click()
  await giveName(page)
  await page.getByText('1 invitation created.').waitFor()
  const { data: invitation } = await db
    .from('examora_invitations')
    .select('id')
    .single()
    .throwOnError()
  const link = { p_kind: 'quiz', p_id: invitation.id }
  const { data: token } = await db.rpc('own_outside_link', link).throwOnError()
  const ida = await arrive('Ida', `/quiz/${token}`)
  await ida.page.getByRole('button', { name: 'Begin' }).click()
  await ida.page.getByRole('navigation', { name: 'Questions' }).waitFor()
  const p_people = many((i) => ({ name: `Person ${i}`, email: `p${i}@outside.example` }))
  await db.rpc('examora_add_candidates', { p_workspace_id: workspace_id, p_people }).throwOnError()
  await page.goto(`${url}/examora/candidates`)
  await deleteAll(
    page,
    '499 candidates deleted, 1 not',
    'Ida Berg is taking a test at this moment.',
  )
})
