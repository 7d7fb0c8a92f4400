/** The way of records to the computer and of its receipts back, fetched as one. */
export { createFlush } from './flush.ts'
export { noteCommitted } from './note-committed.ts'
export { createReceiptRefresh } from './receipt-refresh.ts'
