import type { Env } from '../../../kit/env/env.ts'

type World = Pick<Env, 'session'>

interface SelectedClass {
  name: string
  id: string
}

const NAME_KEY = 'pe-m-selected-class'
const ID_KEY = 'pe-m-selected-class-id'

/** The class that was chosen last on any page of this tab; both members are empty when none was. */
export function selectedClass({ session }: World): SelectedClass {
  return { name: session.get(NAME_KEY) ?? '', id: session.get(ID_KEY) ?? '' }
}

/** False when the phone did not keep it: a page without a class in its address then begins with another. */
export function keepSelectedClass({ session }: World, { name, id }: SelectedClass): boolean {
  try {
    session.set(NAME_KEY, name)
    session.set(ID_KEY, id)
    return true
  } catch {
    return false
  }
}
