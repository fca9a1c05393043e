/** What other apps may ask of the finance app. */
export { usualTermsOf } from './companies/usualTerms.ts'
export { faultOfReceipt, receiptTypes, storeReceipt } from './expenses/receiptFiles.ts'
export { DaysAwayFields } from './payroll/leave/DaysAwayFields.tsx'
export { billTime } from './projects/billTime.ts'
export { useActiveTimer } from './time/activeTimer.ts'
export { StopTimerButton } from './time/StopTimerButton.tsx'
export {
  createEntry,
  deleteEntry,
  type StoredEntry,
  timeEntriesOf,
  updateEntry,
} from './time/timeEntries.ts'
