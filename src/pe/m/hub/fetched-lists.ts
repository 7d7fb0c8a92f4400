/** The same code for pages that fetch it later: the build keeps apart what is only ever imported so. */
export { createRecordLists } from './record-lists.ts'
