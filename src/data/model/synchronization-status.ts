/** Where a root record stands on its way from the device to the server. */
export const SynchronizationStatusEnum = {
  /** On the device, still being edited. */
  DIRTY: 'DIRTY',
  /** On the device, completed. */
  READY_TO_SYNC: 'READY_TO_SYNC',
  /** On the server. */
  SYNC: 'SYNC',
  DELETED: 'DELETED',
} as const;

export type SynchronizationStatus = keyof typeof SynchronizationStatusEnum;
