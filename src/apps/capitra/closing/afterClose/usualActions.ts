import type { PostCloseAction } from './postClose.ts'

/** What founders are glad to have done. */
export const usualActions: readonly Omit<PostCloseAction, 'id'>[] = [
  ['week1', 'ir', 'Thank every investor, those who said no too'],
  ['week1', 'capital', 'Spread the money over accounts that are insured'],
  ['week1', 'governance', 'Update the cap table and send the certificates'],
  ['week1', 'hiring', 'Tell the team what the money is for'],
  ['month1', 'governance', 'Hold the first board meeting, and plan the year’s others'],
  ['month1', 'hiring', 'Open the three positions that hold up everything else'],
  ['month1', 'gtm', 'Announce the round, with a customer’s words'],
  ['month1', 'ir', 'Send the first monthly update'],
  ['month2', 'capital', 'Set a budget by team, and who may spend what'],
  ['month2', 'product', 'Bring the plan that investors saw into a roadmap'],
  ['month3', 'capital', 'Compare what was spent with the plan'],
  ['month3', 'ir', 'Ask each investor for one introduction'],
].map(([phase, category, title]) => ({
  phase: phase!,
  category: category!,
  title: title!,
  isDone: false,
}))
