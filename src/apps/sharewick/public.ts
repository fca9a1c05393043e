/** What other apps may ask of the equity app. */
export { ExpensePostingLink } from './expense/ExpensePostingLink.tsx'
