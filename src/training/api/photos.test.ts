/*
 * Drives the face upload through a pretend cloud whose answer each test sets under `FACE`. An
 * upload must fail unless the reply confirms it, and must fail when the school is not, or no
 * longer, the one in force.
 */
import { expect, test } from 'vitest'
import { refusal } from '../testing/small-cloud.ts'
import { trainingPhone } from '../testing/test-training.ts'
import { createPhotoService } from './photos.ts'

const FACE = 'POST /photos/face'
const picture = new Blob(['face'])

async function setUp() {
  const { launch, cloud } = trainingPhone()
  const page = await launch()
  // Compression always fails here, so every upload takes the fallback of sending the picture as it
  // is.
  const photos = createPhotoService(page, { compressPicture: () => Promise.reject(new Error('No canvas')) })
  return { cloud, page, upload: (schoolId = 's1') => photos.uploadFacePhoto(picture, 'x', schoolId) }
}

test.each([
  [() => new Response('Unauthorized', { status: 401 }), { code: 'UPLOAD_UNAUTHORIZED' }],
  [() => new Response('<html>'), { message: '上传结果未能读取，请刷新核对' }],
  [() => refusal(409, { code: 'PHOTO_ALREADY_SAVED', message: '已保存' }), { code: 'PHOTO_ALREADY_SAVED' }],
  [
    () => ({ data: { athleteId: 'y', facePhotoUrl: '/a' } }),
    { message: '底片注册结果不完整，请刷新名单核对' },
  ],
])('a reply that confirms nothing is a failure (%#)', async (answer, failure) => {
  const { cloud, upload } = await setUp()
  cloud.routes[FACE] = answer
  await expect(upload()).rejects.toMatchObject(failure)
})

test('uploads a picture that cannot be compressed, but only for the school in force', async () => {
  const { cloud, page, upload } = await setUp()
  const saved = { data: { athleteId: 'x', facePhotoUrl: '/a' } }
  cloud.routes[FACE] = () => saved
  await expect(upload('s2')).rejects.toMatchObject({ code: 'UPLOAD_SCOPE_CHANGED' })
  // The count of 1 shows that the attempt for `s2` was refused before any request left.
  expect([await upload(), cloud.count(FACE)]).toEqual(['/a', 1])

  // The school changes while the cloud answers, so the check after the reply must refuse even a
  // success.
  cloud.routes[FACE] = () => {
    page.identity.appStorage.set('currentSchoolId', 's2')
    return saved
  }
  await expect(upload()).rejects.toMatchObject({ code: 'UPLOAD_SCOPE_CHANGED' })
})
