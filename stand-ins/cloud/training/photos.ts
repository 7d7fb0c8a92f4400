/*
 * Stores a teacher's group photos and the athletes' face pictures, and stands in for face
 * recognition. Nothing looks at the picture itself: stageNextPhoto says beforehand whom the next
 * group photo will show, and the attendance route uses that up and checks those athletes in.
 * offerFaces switches the upload of face pictures on or off. Face changes go through setFace,
 * which swaps the picture on the athlete's row.
 */
import * as v from 'valibot'
import { cloudDay, type HalfDay } from '../../../src/kit/time/cloud-days.ts'
import { Refusal } from '../../common/refusal.ts'
import { type AtSchool, teacher } from '../accounts/guards.ts'
import { id } from '../ground/fields.ts'
import { dropPicture, keepPicture, picture } from '../ground/media.ts'
import { type Family, found, route, type World } from '../ground/route.ts'
import { type Db, fleetingTable, table } from '../ground/store.ts'
import { checkIn, clockTime, halfDay } from './attendance.ts'
import { athletes } from './tables.ts'

/** Athletes by name or id, or a recognition that breaks down. */
export type Faces = readonly string[] | 'failure'

interface GroupPhoto {
  id: string
  schoolId: string
  teacherId: string
  date: string
  session: HalfDay
  photoUrl: string
}

/**
 * The single key under which faces are staged, so staging again before a photo is sent replaces
 * the earlier faces.
 */
const NEXT = 'next'
const FACES = 'faces'

const groupPhotos = table<GroupPhoto>('group-photo')
const staged = fleetingTable<{ id: string; faces: Faces }>('staged-photo')

/**
 * A row here means the service is down; with an empty table, face uploads work.
 */
const outages = fleetingTable<{ id: string }>('outage')

const groupForm = v.strictObject({ file: picture, session: halfDay, cutoff: clockTime })
const faceForm = v.strictObject({ file: picture, athleteId: id })

export const photoFamily: Family = {
  name: 'photos',
  routes: [
    route('GET /photos/today', { who: teacher }, (call) => {
      const photos = ownOfToday(call).map(({ session, photoUrl }) => ({ session, photoUrl }))
      // A half day without a photo gives an empty text, so both fields are present in the reply.
      const addressOf = (wanted: HalfDay) => photos.find(({ session }) => session === wanted)?.photoUrl ?? ''
      return { data: { morning: addressOf('morning'), afternoon: addressOf('afternoon'), photos } }
    }),

    route('POST /photos/attendance', { who: teacher, body: groupForm }, (call) => {
      const { db, school, account, now, body } = call
      // One photo for each teacher, day and half day. Checking first means a repeated upload is
      // refused before its picture is stored.
      if (ownOfToday(call).some(({ session }) => session === body.session)) {
        throw new Refusal(409, 'PHOTO_ALREADY_SAVED', '本时段的合影已保存')
      }
      const photoUrl = keepPicture(db, body.file)
      school(groupPhotos).add({ teacherId: account.id, date: cloudDay(now), session: body.session, photoUrl })
      // With nothing staged, the photo is saved and nobody is recognised. The staged row is
      // removed before the outcome is looked at, so a staged failure also lasts for one photo.
      const faces = db(staged).get(NEXT)?.faces ?? []
      db(staged).remove(NEXT)
      // The photo stays saved when recognition fails. This must come before the matching below,
      // where includes on the text 'failure' would search for parts of a word.
      if (faces === 'failure')
        return { data: { photoUrl, recognized: [], recognitionError: '识别服务暂不可用' } }
      // Matches by id or by name, so two athletes who share a staged name are both checked in.
      const recognized = school(athletes)
        .where((athlete) => faces.includes(athlete.id) || faces.includes(athlete.name))
        .map((athlete) => ({ athleteId: athlete.id }))
      for (const arrival of recognized) checkIn(call, arrival, body)
      return { data: { photoUrl, recognized } }
    }),

    route('POST /photos/face', { who: teacher, body: faceForm }, (call) => {
      if (call.db(outages).get(FACES)) throw new Refusal(503, 'FACE_UNAVAILABLE', '云端未配置人脸识别服务')
      const { athleteId, file } = call.body
      const facePhotoUrl = keepPicture(call.db, file)
      setFace(call, athleteId, facePhotoUrl)
      return { data: { athleteId, facePhotoUrl } }
    }),

    route('DELETE /photos/face/:id', { who: teacher }, (call) => {
      setFace(call, call.params.id, null)
      return {}
    }),
  ],
}

export function stageNextPhoto(db: Db, faces: Faces): void {
  db(staged).put({ id: NEXT, faces })
}

/**
 * Stores the outage and not the offer, which makes available the state that needs no setup.
 */
export function offerFaces(db: Db, offered: boolean): void {
  if (offered) db(outages).remove(FACES)
  else db(outages).put({ id: FACES })
}

function ownOfToday({ school, account, now }: AtSchool & World): GroupPhoto[] {
  return school(groupPhotos).where(
    ({ teacherId, date }) => teacherId === account.id && date === cloudDay(now),
  )
}

/**
 * Sets a new face or, with null, clears it. The old picture is dropped using the address on the
 * row as it was read, before the row is overwritten.
 */
function setFace(
  { db, school, now }: AtSchool & World,
  athleteId: string,
  facePhotoUrl: string | null,
): void {
  const athlete = found(school(athletes).get(athleteId), '队员不存在')
  dropPicture(db, athlete.facePhotoUrl)
  school(athletes).put({ ...athlete, facePhotoUrl, updatedAt: now })
}
