export { PE_M_LOCAL_TRANSFER } from './hub/transfer/local-transfer.ts'
