/*
 * Wraps the rows of each table so that one school reads and removes only what carries its own
 * `schoolId`. Rows written through the view are stamped with that id.
 */
import type { Db, Row, Rows, Table } from './store.ts'

export interface SchoolRow extends Row {
  readonly schoolId: string
}

/** The tables as one school sees them: other schools' rows are not there, and new rows are its own. */
export type SchoolDb = <R extends SchoolRow>(table: Table<R>) => Rows<R, 'schoolId'>

export function schoolDb(db: Db, schoolId: string): SchoolDb {
  return <R extends SchoolRow>(table: Table<R>): Rows<R, 'schoolId'> => {
    const rows = db(table)
    // Takes undefined too, so `get` answers alike for an id that does not exist and for one of
    // another school.
    const isOwn = (row: R | undefined) => row?.schoolId === schoolId
    const where = (test: (row: R) => boolean) => rows.where((row) => isOwn(row) && test(row))
    return {
      all: () => rows.where(isOwn),
      where,
      find: (test) => where(test)[0],
      get: (id) => (isOwn(rows.get(id)) ? rows.get(id) : undefined),
      // The school comes after the spread, so it wins over a `schoolId` among the fields.
      add: (fields) => rows.add({ ...fields, schoolId } as unknown as R),
      put: (row) => rows.put({ ...row, schoolId }),
      remove(id) {
        if (isOwn(rows.get(id))) rows.remove(id)
      },
      removeWhere: (test) => rows.removeWhere((row) => isOwn(row) && test(row)),
    }
  }
}
