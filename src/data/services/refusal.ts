import { AppError, ServerErrorCodes } from '@core/functions';

/** Changed or validated: by others, since the device has read the record. */
export type Refusal = 'changed' | 'validated' | 'other';

export function refusalOf({ code, serverCode = code }: AppError): Refusal {
  if (serverCode === ServerErrorCodes.BAD_UPDATE_DATE) return 'changed';
  return serverCode === ServerErrorCodes.DATA_LOCKED ? 'validated' : 'other';
}

/** The server may have saved the record all the same. */
export function hasFailed({ code, serverCode = code }: AppError): boolean {
  return serverCode === ServerErrorCodes.INTERNAL_SERVER_ERROR;
}
