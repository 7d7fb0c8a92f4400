export { PE_DERIVE } from '../fitness/fitness-derive-data.ts'
