export { deepFreeze, isPlainObject } from '../../kit/plain-data.ts'
