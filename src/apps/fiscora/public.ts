/** What other apps may ask of the finance app. */
export { usualTermsOf } from './companies/usualTerms.ts'
export { faultOfReceipt, receiptTypes, storeReceipt } from './expenses/receiptFiles.ts'
export { DaysAwayFields } from './payroll/leave/DaysAwayFields.tsx'
