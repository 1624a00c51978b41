import { Environment } from '@core/config/environment';

/**
 * No account fills the login form by itself. To have yours there, copy this file to development-account.ts (which git
 * ignores) and give it a value: `npm start` then takes it.
 */
export const developmentAccount: Environment['developmentAccount'] = undefined;
