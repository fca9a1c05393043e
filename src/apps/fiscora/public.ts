/** What other apps may ask of the finance app. */
export { faultOfReceipt, receiptTypes, storeReceipt } from './expenses/receiptFiles.ts'
