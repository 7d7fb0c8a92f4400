export { PE_LOOKUP } from '../fitness/fitness-lookup-data.ts'
