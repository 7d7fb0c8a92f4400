import { type AttendancePhotoService, createPhotoService } from '../api/photos.ts'
import type { Training } from '../create-training.ts'
import type { Device } from '../runtime/device/device.ts'
import type { Overlays } from '../runtime/overlays/overlays.ts'
import type { Router } from '../runtime/router/router.ts'
import { type AppFileDelivery, createFileDelivery } from './file-delivery.ts'
import { createPageGuard, type PageGuard } from './guard.ts'
import { createNavigation, type TrainingNavigation } from './navigation/navigation.ts'

export interface Runtime {
  /** To move, take `navigation`: it saves first. */
  router: Router
  overlays: Overlays
  device: Device
}

/** What `useTraining()` gives: the services, and what only exists where there is a screen. */
export interface PageServices extends Training, Runtime {
  navigation: TrainingNavigation
  files: AppFileDelivery
  photos: AttendancePhotoService
  guard: PageGuard
  /** Call it within a tap. Nothing when the teacher cancels. */
  chooseAppMedia: Device['choosePicture']
  /** Says so when it is done; fails in words for the teacher. */
  copyShareText(text: string): Promise<void>
}

export function createPageServices(training: Training, runtime: Runtime): PageServices {
  const { router, overlays, device } = runtime
  return {
    ...training,
    ...runtime,
    navigation: createNavigation({ ...training, router, device }),
    files: createFileDelivery(training.env, device),
    photos: createPhotoService(training, device),
    guard: createPageGuard(training, router),
    chooseAppMedia: device.choosePicture,
    async copyShareText(text) {
      await device.copyText(text)
      overlays.toast('内容已复制')
    },
  }
}
