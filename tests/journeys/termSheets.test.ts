/*
 * Enters the same sale price in two apps and expects the same payout from both, then compares two
 * investors' offers. The sample company is opened first, because both payouts are worked out from
 * it. The second half adds two term sheets through the same dialog, reads the share each investor
 * gets, and attaches a clause to one of them.
 */
import { inject, it } from 'vitest'
import { openBrowser } from '../ground/journey.ts'

const { url, signUp, openSample } = openBrowser(inject('site'), 'orvane')

it('pays a sale as the cap table does, and sets two offers side by side', async () => {
  const founder = await signUp('Offer Reader')
  const { page } = founder
  await page.goto(`${url}/sharewick`)
  await openSample(founder, 'Series B')
  await page.goto(`${url}/sharewick#view=modeling/waterfall`)
  await page.getByRole('textbox', { name: 'Sale price' }).fill('165000000')
  await page.getByRole('tab', { name: 'Holders' }).click()
  const holders = page.getByRole('grid', { name: 'Payouts by holder' })
  // The same amount is expected again in the other app below, to the cent. If the calculation
  // changes, both places have to change together.
  await holders.getByText('$27,909,930.59').waitFor()

  await page.goto(`${url}/capitra`)
  await page.getByRole('button', { name: 'Set up your own round' }).click()
  const round = page.getByRole('dialog', { name: 'Add round' })
  // The planned round is set up before the second payout is read, yet the sale at 165 million must
  // still pay the same as in the cap table.
  await round.getByRole('textbox', { name: 'Name', exact: true }).fill('Series C')
  await round.getByRole('textbox', { name: 'Target' }).fill('20000000')
  await round.getByRole('textbox', { name: 'Pre-money valuation' }).fill('80000000')
  await round.getByRole('button', { name: 'Add round' }).click()
  await round.waitFor({ state: 'detached' })
  await page.goto(`${url}/capitra/simulator/waterfall`)
  await page.getByRole('textbox', { name: 'Sold for' }).fill('165000000')
  const payout = page.getByRole('listitem').filter({ hasText: 'Elena Vasquez-Moreau' })
  await payout.getByText('$27,909,930.59').waitFor()

  await page.goto(`${url}/capitra/termsheet/ts_compare`)
  // The share has to be taken of the value after the money comes in. Dividing by the pre-money
  // value alone would show 25.0% for Northlight and 33.3% for Harbour.
  for (const [firm, preMoney] of [
    ['Northlight', '80000000'],
    ['Harbour', '60000000'],
  ] as const) {
    await page.getByRole('button', { name: 'Add term sheet' }).first().click()
    const form = page.getByRole('dialog', { name: 'Add term sheet' })
    await form.getByRole('textbox', { name: 'Firm' }).fill(firm)
    await form.getByRole('textbox', { name: 'Pre-money valuation' }).fill(preMoney)
    await form.getByRole('textbox', { name: 'Check size' }).fill('20000000')
    await form.getByRole('button', { name: 'Add term sheet' }).click()
    // Waits until the dialog is gone, as the next round opens one of the same name and could fill
    // in the old one.
    await form.waitFor({ state: 'detached' })
  }
  // 20 of 100 million, and 20 of 80.
  await page
    .getByRole('listitem')
    .filter({ hasText: 'Northlight' })
    .getByText('20.0%')
    .first()
    .waitFor()
  await page
    .getByRole('listitem')
    .filter({ hasText: 'Harbour' })
    .getByText('25.0%')
    .first()
    .waitFor()
  // Without a clause the button carries only the topic and the firm, and pressing it opens the
  // dialog. Once the clause is added, its text becomes part of the name, which is what the last
  // check of it waits for.
  await page.getByRole('button', { name: 'Anti-dilution of Harbour' }).click()
  const clause = page.getByRole('dialog', { name: 'Add clause' })
  await clause.getByRole('textbox', { name: 'What it says' }).fill('Full ratchet')
  await clause.getByRole('button', { name: 'Add clause' }).click()
  await page.getByRole('button', { name: 'Anti-dilution of Harbour: Full ratchet' }).waitFor()
  await page.getByRole('heading', { name: 'What a sale leaves the founders' }).waitFor()
})
