import { openJournal } from '../../common/journal.ts'

export interface Row {
  readonly id: string | number
}

/** The name and the type of one kind of row. Declaring it is all that a new table needs. */
export interface Table<R extends Row> {
  readonly name: string
  readonly onDisk: boolean
  idOf(serial: number): R['id']
}

/** New rows are called `name-1`, `name-2`, ... unless they bring an id. */
export function table<R extends { readonly id: string }>(name: string): Table<R> {
  return { name, onDisk: true, idOf: (serial) => `${name}-${serial}` }
}

/** New rows are 1, 2, ... */
export function numberedTable<R extends { readonly id: number }>(name: string): Table<R> {
  return { name, onDisk: true, idOf: (serial) => serial }
}

/** For codes and tickets, which live for minutes and never reach the disk. */
export function fleetingTable<R extends { readonly id: string }>(name: string): Table<R> {
  return { ...table<R>(name), onDisk: false }
}

/** The rows of one table, oldest first. A row never changes: `put` replaces it. */
export interface Rows<R extends Row, Given extends keyof R = never> {
  all(): Readonly<R>[]
  where(test: (row: R) => boolean): Readonly<R>[]
  find(test: (row: R) => boolean): Readonly<R> | undefined
  get(id: string | number): Readonly<R> | undefined
  add(fields: Omit<R, 'id' | Given> & { id?: R['id'] }): Readonly<R>
  put(row: R): Readonly<R>
  remove(id: R['id']): void
  removeWhere(test: (row: R) => boolean): void
}

export type Db = <R extends Row>(table: Table<R>) => Rows<R>

export interface Store {
  /** All that the work changes is on the disk as one line when this returns; when it throws, nothing is. */
  transact<T>(work: (db: Db) => T): T
}

/** A row, or null where it was removed. */
type Change = [table: string, id: string, row: Row | null]

const serials = table<{ id: string; last: number }>('serials')

export function openStore(file: string): Store {
  const journal = openJournal<Change[]>(file)
  let tables = new Map<string, Map<string, Row>>()

  function apply([name, id, row]: Change): void {
    const rows = tables.get(name) ?? new Map<string, Row>()
    tables.set(name, rows)
    if (row) rows.set(id, row)
    else rows.delete(id)
  }
  for (const change of journal.past.flat()) apply(change)

  function transact<T>(work: (db: Db) => T): T {
    const before = new Map(tables)
    const toKeep: Change[] = []

    function write({ name, onDisk }: Table<Row>, id: Row['id'], row: Row | null): void {
      if (tables.get(name) === before.get(name)) tables.set(name, new Map(before.get(name)))
      const change: Change = [name, String(id), row]
      apply(change)
      if (onDisk) toKeep.push(change)
    }

    const db: Db = <R extends Row>(of: Table<R>): Rows<R> => {
      const all = () => [...(tables.get(of.name)?.values() ?? [])] as R[]
      const put = (row: R) => {
        write(of, row.id, row)
        return row
      }
      const nextId = () => {
        let last = (db(serials).get(of.name)?.last ?? 0) + 1
        // Restored rows bring their ids with them.
        while (tables.get(of.name)?.has(String(of.idOf(last)))) last++
        db(serials).put({ id: of.name, last })
        return of.idOf(last)
      }
      return {
        all,
        where: (test) => all().filter(test),
        find: (test) => all().find(test),
        get: (id) => tables.get(of.name)?.get(String(id)) as R | undefined,
        add: (fields) => put({ ...fields, id: fields.id ?? nextId() } as R),
        put,
        remove: (id) => write(of, id, null),
        removeWhere(test) {
          for (const { id } of all().filter(test)) write(of, id, null)
        },
      }
    }

    try {
      const result = work(db)
      if (toKeep.length > 0) journal.add(toKeep)
      return result
    } catch (error) {
      tables = before
      throw error
    }
  }

  return { transact }
}
