import { type EntranceProject, ESTIMATED_NOTICE } from '../../../../entrance/standard.ts'

/** Stands with a project whose ladder is no official one, whatever its standard says of itself. */
export const EstimatedNote = ({ project }: { project: EntranceProject | undefined }) =>
  project?.estimated ? <p class="entrance-estimated">{ESTIMATED_NOTICE}</p> : null
