/** Microphone and, for a call with picture, camera. Without a camera that works the call goes on without picture. */
export async function openCallMedia(isVideo: boolean) {
  const { mediaDevices } = navigator
  const audio = { echoCancellation: true, noiseSuppression: true }
  if (!isVideo) return mediaDevices.getUserMedia({ audio })
  const video = {
    facingMode: 'user',
    width: { ideal: 640 },
    height: { ideal: 480 },
    frameRate: { ideal: 24 },
  }
  return mediaDevices.getUserMedia({ audio, video }).catch(() => mediaDevices.getUserMedia({ audio }))
}
