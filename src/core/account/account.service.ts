import { inject, Injectable } from '@angular/core';
import {
  BehaviorSubject,
  combineLatest,
  distinctUntilChanged,
  EMPTY,
  map,
  Observable,
  skip,
  Subject,
  Subscription,
  switchMap,
} from 'rxjs';
import {
  AppError,
  appError,
  DateValue,
  ErrorCodes,
  fromDateISOString,
  isNotNil,
  ServerErrorCodes,
} from '@core/functions';
import { Department, Person } from '@core/model';
import { LatLongFormat } from '@core/config/environment';
import { FileService } from '@core/device/file.service';
import { FetchPolicy } from '@core/graphql/graphql-options';
import { ConnectionSequence } from '@core/network/connection-sequence';
import { ForceOfflineOptions, NetworkService } from '@core/network/network.service';
import { FormFieldDefinition } from '@core/form/form-field-definition';
import { Account } from './account';
import { LOAD_ACCOUNT_ERROR } from './account-requests';
import { AccountRights } from './account-rights';
import { UPDATE_ACCOUNT_SUBSCRIPTION } from './account.queries';
import { Authenticator, isRefusedLogin } from './authenticator';
import { Base58 } from './base58';
import { bytesToBase64 } from './base64';
import type { KeyPair } from './crypto.service';
import { LoginStorage } from './login-storage';
import { TabLogin } from './tab-login';

/** "token": a signed token. "basic": user name and password. "basic-and-token": these until the token is there. */
export type AuthTokenType = 'token' | 'basic' | 'basic-and-token';

export interface AuthData {
  username: string;
  password: string;
  /** Log in with what the device holds, even where there is a network. */
  offline?: boolean;
}

export interface RegisterData {
  /** The e-mail address. */
  username: string;
  password: string;
  account: Account;
}

export interface LoadAccountOptions {
  offline?: boolean;
  fetchPolicy?: FetchPolicy;
}

/** One login. It is replaced as a whole, so that work begun for another user can tell that its time is over. */
class LoginState {
  loaded = false;
  pubkey: string | null = null;
  keypair: KeyPair | null = null;
  authToken: string | null = null;
  /** Never stored. */
  authBasic: string | null = null;
  /** The server that the credentials are meant for. */
  peerUrl: string | undefined;
  account = new Account();
  person?: Person;
}

class MissingCredentialsError extends Error {}

const NOT_LOGGED = 'User not logged';
/** After a check of the login that the server did not answer. */
const CHECK_AGAIN_MS = 10_000;

/**
 * Who is logged in, and what they may do. A login outlives restarts and work without network; credentials reach only
 * the server that they were made for.
 */
@Injectable({ providedIn: 'root' })
export class AccountService extends AccountRights {
  private readonly network = inject(NetworkService);
  private readonly authenticator = inject(Authenticator);
  private readonly loginStorage = inject(LoginStorage);
  private readonly tabLogin = inject(TabLogin);
  private readonly files = inject(FileService);

  private data = new LoginState();
  private _tokenType: AuthTokenType = 'token';
  private _started = false;
  private starting: Promise<void> | null = null;
  /** The stored login could not be read. */
  private restoreLater = false;
  private nextCheck?: ReturnType<typeof setTimeout>;
  private renewal?: Promise<void>;
  private accountCheck?: Promise<void>;
  private setRestored: () => void = () => undefined;
  private readonly whenRestored = new Promise<void>((resolve) => (this.setRestored = resolve));
  /** Who was logged in here before another tab ended it. */
  private formerUser?: string;

  private readonly loginEvents = new Subject<Account>();
  private readonly logoutEvents = new Subject<void>();
  private readonly endings = new Subject<{ byAnother?: boolean; byServer?: boolean }>();
  private readonly refusals = new Subject<void>();
  private readonly keepingFailures = new Subject<void>();
  private readonly tokenChanges = new BehaviorSubject<string | null>(null);
  private readonly basicChanges = new BehaviorSubject<string | null>(null);
  private readonly fields = new BehaviorSubject<FormFieldDefinition[]>([]);

  readonly onLogin: Observable<Account> = this.loginEvents.asObservable();
  readonly onLogout: Observable<void> = this.logoutEvents.asObservable();
  /** The server or another tab has ended the login of this one; `byAnother` when somebody else has logged in since. */
  readonly onEndedElsewhere = this.endings.asObservable();
  /** The server refuses the login, which goes on without network: only a new one lets anything leave. */
  readonly onRefused = this.refusals.asObservable();
  /** The device has no room for the login: it lasts as long as the page. */
  readonly onNotKept = this.keepingFailures.asObservable();
  readonly onAuthTokenChange: Observable<string | null> = this.tokenChanges.pipe(skip(1));
  readonly onAuthBasicChange: Observable<string | null> = this.basicChanges.pipe(skip(1));
  readonly $additionalFields: Observable<FormFieldDefinition[]> = this.fields.asObservable();

  constructor() {
    super();
    this.onAuthTokenChange.subscribe((token) => this.graphql.setAuthToken(token));
    this.onAuthBasicChange.subscribe((credentials) => this.graphql.setAuthBasic(credentials));
    this.graphql.setTokenRenewal(() => this.renewToken());
    this.network.onStart.subscribe(({ url }) => this.onPeer(url));
    this.tabLogin.onOtherTab.subscribe(() => {
      this.followOtherTab().catch((error) => console.error('[account] Cannot follow', error));
    });
    inject(ConnectionSequence).join('authentication', () => this.onConnected());
  }

  get started(): boolean {
    return this._started;
  }

  /** Nothing while nobody is logged in. */
  get account(): Account | undefined {
    return this.data.loaded ? this.data.account : undefined;
  }

  get person(): Person | undefined {
    if (!this.data.loaded) return undefined;
    return (this.data.person ??= this.data.account.asPerson());
  }

  get department(): Department | undefined {
    return this.person?.department ?? undefined;
  }

  get tokenType(): AuthTokenType {
    return this._tokenType;
  }

  set tokenType(value: AuthTokenType) {
    if (value === this._tokenType) return;
    console.info(`[account] Using authentication token type: ${value}`);
    this._tokenType = value;
    this.adoptTokenType().catch((error) => console.error('[account] Cannot authenticate', error));
  }

  /** How every screen writes positions: as the user's account says, unless this device has a format of its own. */
  get latLongFormat(): LatLongFormat {
    const inherited = this.settings.settings.accountInheritance
      ? this.account?.settings.latLongFormat
      : undefined;
    return inherited ?? this.settings.latLongFormat;
  }

  isLogin(): boolean {
    return !!this.data.pubkey && this.data.loaded;
  }

  isAuth(): boolean {
    return !!this.data.pubkey && !!this.data.keypair?.secretKey;
  }

  ready(): Promise<void> {
    return this.start();
  }

  /** Settles as soon as the stored login can be shown, while the server may still be checking it. */
  restored(): Promise<void> {
    void this.start();
    return this.whenRestored;
  }

  start(): Promise<void> {
    if (this._started) return Promise.resolve();
    this.starting ??= this.restoreAtStart();
    return this.starting;
  }

  async stop(): Promise<void> {
    this._started = false;
    this.starting = null;
    this.forget();
  }

  async restart(): Promise<void> {
    const { authBasic } = this.data;
    await this.stop();
    this.data.authBasic = authBasic;
    await this.start();
  }

  async login(auth: AuthData): Promise<Account> {
    const { username, password } = auth;
    if (!username || !password) throw new Error('Missing required username or password');
    // Restoring the former login must not end in the middle of this one.
    await this.ready();
    const offline =
      this.settings.hasOfflineFeature() && (this.network.offline || auth.offline === true);
    try {
      const data = await this.useKeys(username, password);
      const token = await this.loginStorage.readToken(data.peerUrl);
      if (token?.startsWith(`${data.pubkey}:`)) data.authToken = token;
      if (!offline) await this.authenticateAs(data, auth);
      else if (this._tokenType !== 'token') this.holdBasic(data, auth);
      await this.loadAtLogin(username, offline);
      await this.keepLogin();
    } catch (error) {
      this.reset();
      throw error;
    }
    if (offline) this.workOffline({ untilAnswer: !auth.offline });
    return this.publishLogin();
  }

  async register({ username, password, account }: RegisterData): Promise<Account> {
    if (!username || !password) throw new Error('Missing required username por password');
    await this.ready();
    if (this.isLogin()) throw new Error('User already login. Please logout before register.');
    try {
      const data = await this.useKeys(username, password);
      account.pubkey = data.pubkey!;
      account.settings.locale = this.settings.locale;
      account.settings.latLongFormat = this.settings.latLongFormat;
      account.department.id ??= this.environment.defaultDepartmentId;
      const auth = { username, password };
      const saved = await this.saveAccount(account, data.keypair!).catch((error) =>
        this.findRegistered(auth, error),
      );
      await this.authenticateAs(data, auth);
      this.hold(saved);
      await this.keepLogin();
    } catch (error) {
      console.error('[account] Cannot register', error);
      this.reset();
      throw error;
    }
    return this.publishLogin();
  }

  /** A failure ends the login. */
  async authenticate(auth?: AuthData): Promise<void> {
    try {
      await this.authenticateAs(this.data, auth);
    } catch (error) {
      console.error('[account] Authentication failed', error);
      this.reset();
      throw error;
    }
  }

  /** Tries the given token first, if there is one. */
  async authenticateAndGetToken(token?: string | null): Promise<string> {
    const { pubkey, keypair } = this.data;
    if (!pubkey) throw new Error(NOT_LOGGED);
    console.info('[account] Authentication on pod...');
    const accepted = await this.authenticator.getToken(pubkey, keypair, token);
    if (this.data.pubkey !== pubkey) throw new Error(NOT_LOGGED);
    this.tokenChanges.next(accepted);
    console.info(`[account] Authenticated {${pubkey.substring(0, 8)}}`);
    return accepted;
  }

  /** Nothing when nobody was logged in, or could stay so. */
  async restoreLocally(): Promise<Account | undefined> {
    const { authBasic } = this.data;
    const data = new LoginState();
    this.data = data;
    this.restoreLater = false;
    data.peerUrl = this.peerUrl;
    const stored = await this.loginStorage.read(data.peerUrl);
    const record = stored && (await this.loginStorage.readAccount(stored.pubkey));
    if (!stored || this.data !== data) return undefined;
    if (!record) {
      this.reset();
      return undefined;
    }
    Object.assign(data, stored, { authBasic });
    this.hold(Account.fromObject(record));
    this.setRestored();
    if (this.network.online && !(await this.authenticateAgain(data))) return undefined;
    if (this.data !== data) return undefined;
    if (data.authToken !== stored.authToken) await this.saveLocally();
    return this.publishLogin();
  }

  /** A full device keeps the older copy: the login and what the server has saved are none the worse for it. */
  async saveLocally(): Promise<void> {
    if (!this.data.pubkey) throw new Error(NOT_LOGGED);
    await this.writeLogin().catch((error) => console.error('[account] Cannot store', error));
  }

  async logout(): Promise<void> {
    const { pubkey, authToken, authBasic } = this.data;
    this.data = new LoginState();
    this.restoreLater = false;
    this.graphql.setUser(null);
    try {
      await this.tabLogin.change(async () => {
        await this.loginStorage.remove(this.settings.hasOfflineFeature(), pubkey);
        await this.settings.clearPageHistory();
      });
    } finally {
      this.logoutEvents.next();
      this.dropCredentials(!!authToken, !!authBasic);
      // Without network there were none to drop, but what the user has read is there all the same.
      await this.graphql.clearCache();
    }
  }

  /** Loads the account of whoever holds the keys. A failure leaves the account that was there. */
  async loadData(options?: LoadAccountOptions): Promise<Account> {
    const { data } = this;
    if (!data.pubkey) throw new Error(NOT_LOGGED);
    let record: Account | undefined;
    try {
      record = await this.loadAccount(options);
    } catch (error) {
      const { code, message } = (error ?? {}) as Partial<AppError>;
      if (isNotNil(code) && message) throw error;
      console.error('[account] Cannot load the account', error);
      throw { ...LOAD_ACCOUNT_ERROR, details: error };
    }
    if (!record) throw LOAD_ACCOUNT_ERROR;
    if (this.data !== data) throw new Error(NOT_LOGGED);
    return this.hold(record);
  }

  async loadAccount(options?: LoadAccountOptions): Promise<Account | undefined> {
    const { fetchPolicy, offline } = options ?? {};
    const local =
      offline ||
      (this.network.offline && fetchPolicy !== 'network-only' && fetchPolicy !== 'no-cache');
    const record = local
      ? this.data.pubkey && (await this.loginStorage.readAccount(this.data.pubkey))
      : await this.loadRemotely(fetchPolicy ?? 'no-cache');
    if (record) return Account.fromObject(record);
    console.warn('[account] Account not found !');
    return undefined;
  }

  /** Saves the user's own account. */
  async saveRemotely(account: Account): Promise<Account> {
    const { data } = this;
    if (!data.pubkey || !data.keypair) throw new Error(NOT_LOGGED);
    if (account.pubkey !== data.pubkey) throw new Error('Not user account');
    const saved = await this.saveAccount(account, data.keypair);
    if (this.data !== data) return saved;
    this.hold(saved);
    await this.saveLocally();
    return this.publishLogin();
  }

  /** Only a server that no longer knows the user ends the login. */
  async refresh(): Promise<Account> {
    await this.reload();
    return this.publishLogin();
  }

  /** Listens while the client has credentials: after a login without network the server would refuse the user. */
  listenChanges(): Subscription {
    if (!this.data.pubkey) return Subscription.EMPTY;
    return combineLatest([this.tokenChanges, this.basicChanges])
      .pipe(
        map(([token, credentials]) => !!token || !!credentials),
        distinctUntilChanged(),
        switchMap((known) => (known ? this.remoteChanges() : EMPTY)),
      )
      .subscribe({
        next: ({ updateAccount }) => this.onRemoteChange(updateAccount?.updateDate),
        error: (error) => this.onListenError(error),
      });
  }

  /** Definitions of the values that the application adds to accounts. */
  get additionalFields(): FormFieldDefinition[] {
    return this.fields.value;
  }

  getAdditionalField(key: string): FormFieldDefinition | undefined {
    return this.additionalFields.find((field) => field.key === key);
  }

  registerAdditionalField(definition: FormFieldDefinition): void {
    if (this.getAdditionalField(definition.key)) {
      throw new Error(`Additional account field {key: ${definition.key}} already define.`);
    }
    this.fields.next([...this.fields.value, definition]);
  }

  getPageSettings<T>(pageId: string, settingName?: string): T | undefined {
    return this.settings.getPageSettings<T>(pageId, settingName);
  }

  savePageSetting(pageId: string, value: unknown, settingName?: string): Promise<void> {
    return this.settings.savePageSetting(pageId, value, settingName);
  }

  private get peerUrl(): string | undefined {
    return this.network.peer?.url ?? this.settings.settings.peerUrl;
  }

  private async restoreAtStart(): Promise<void> {
    await this.settings.ready();
    // Whether there is a connection decides whether the server is asked.
    await this.network.ready().catch(() => undefined);
    try {
      await this.restoreLocally();
    } catch (error) {
      console.error('[account] Cannot restore the login', error);
      this.reset();
      this.restoreLater = true;
    }
    this._started = true;
    this.starting = null;
    this.setRestored();
  }

  private async followOtherTab(): Promise<void> {
    const { pubkey } = this.data;
    const stored = await this.loginStorage.readUser();
    if (stored === pubkey) {
      // A login that is just being restored has ended, too.
      if (!pubkey) this.data = new LoginState();
      return this.tabLogin.follow();
    }
    console.info('[account] Following the login of another tab');
    this.formerUser = pubkey ?? this.formerUser;
    this.reset();
    await Promise.all([this.graphql.clearCache(), this.settings.restoreLocally()]);
    // Only now: until here, the former user's settings could have been written back.
    this.tabLogin.follow();
    if (pubkey) this.logoutEvents.next();
    this.endings.next({ byAnother: !!stored && stored !== this.formerUser });
    if (stored) await this.restoreLocally();
  }

  /** On a full device, the user logs in all the same. The login of the user before must not come back then. */
  private async keepLogin(): Promise<void> {
    await this.tabLogin.change(async () => {
      try {
        await this.writeLogin();
      } catch (error) {
        console.error('[account] Cannot keep the login', error);
        await this.loginStorage.remove(this.settings.hasOfflineFeature());
        this.keepingFailures.next();
      }
    });
  }

  /** Never over the login of somebody else, nor once it has ended. */
  private async writeLogin(): Promise<void> {
    const { data } = this;
    const { pubkey, keypair, authToken, account, peerUrl } = data;
    if (!pubkey) throw new Error(NOT_LOGGED);
    this.fetchAvatar(account.avatar);
    const isOwn = () => this.data === data && this.tabLogin.isCurrent;
    await this.loginStorage.write({ pubkey, keypair, authToken }, account, peerUrl, isOwn);
  }

  /** Its place in the connection sequence: the client speaks to the server again. */
  private async onConnected(): Promise<void> {
    if (!this._started) return this.ready();
    if (this.restoreLater) await this.restoreLocally();
    else if (this.isLogin() && this.network.online) await this.reauthenticate();
  }

  private async reauthenticate(): Promise<void> {
    const { data } = this;
    const { authToken } = data;
    console.debug('[account] Restarting, to retry to authenticate...');
    if (!(await this.authenticateAgain(data)) || this.data !== data) return;
    if (data.authToken !== authToken) await this.saveLocally();
    this.publishLogin();
  }

  /** Credentials made for one server are never shown to another. */
  private onPeer(url: string): void {
    const { data } = this;
    if (!data.pubkey || data.peerUrl === url) return;
    const { authToken, authBasic } = data;
    Object.assign(data, { peerUrl: url, authToken: null, authBasic: null });
    this.dropCredentials(!!authToken, !!authBasic);
  }

  /** The configuration often arrives after the login has been restored. */
  private async adoptTokenType(): Promise<void> {
    await this.starting?.catch(() => undefined);
    const { data } = this;
    const unused = this._tokenType === 'basic' ? 'authToken' : 'authBasic';
    const used = this._tokenType === 'basic' ? 'authBasic' : 'authToken';
    const held = !!data[unused];
    data[unused] = null;
    this.dropCredentials(held && unused === 'authToken', held && unused === 'authBasic');
    if (this.isLogin() && this.network.online && !data[used]) await this.reauthenticate();
  }

  private async reload(): Promise<Account> {
    const { data } = this;
    if (!data.pubkey) throw new Error(NOT_LOGGED);
    if (this.network.offline) throw new Error('Cannot check account in offline mode');
    try {
      const account = await this.loadData();
      await this.saveLocally();
      return account;
    } catch (error) {
      if (this.data === data && isAccountGone(error)) await this.endByServer();
      throw error;
    }
  }

  /** An administrator may have changed them since the device has stored the account. */
  private async takeNewRights(): Promise<void> {
    const known = JSON.stringify(this.data.account.asObject());
    const account = await this.reload();
    if (JSON.stringify(account.asObject()) !== known) this.publishLogin();
  }

  private async endByServer(): Promise<void> {
    await this.logout();
    this.endings.next({ byServer: true });
  }

  private async useKeys(username: string, password: string): Promise<LoginState> {
    const data = new LoginState();
    data.peerUrl = this.peerUrl;
    this.data = data;
    this.restoreLater = false;
    try {
      data.keypair = await this.authenticator.createKeys(username, password);
    } catch (details) {
      throw { ...appError('UNKNOWN_ERROR', 'ERROR.SCRYPT_ERROR'), details };
    }
    data.pubkey = Base58.encode(data.keypair.publicKey);
    return data;
  }

  /** An account whose answer got lost is there all the same: the next try would find its address in use. */
  private async findRegistered(auth: AuthData, failure: unknown): Promise<Account> {
    try {
      await this.authenticateAs(this.data, auth);
      const account = await this.loadAccount({ fetchPolicy: 'network-only' });
      if (account) return account;
    } catch (error) {
      console.warn('[account] Not registered', error);
    }
    throw failure;
  }

  private async authenticateAs(data: LoginState, auth?: AuthData): Promise<void> {
    if (this._tokenType !== 'token') this.useBasic(data, auth);
    if (this._tokenType === 'basic') return;
    try {
      data.authToken = await this.authenticateAndGetToken(data.authToken);
    } finally {
      if (data.authBasic) {
        data.authBasic = null;
        this.basicChanges.next(null);
      }
    }
  }

  private useBasic(data: LoginState, auth?: AuthData): void {
    this.holdBasic(data, auth);
    if (data.authBasic) {
      this.basicChanges.next(data.authBasic);
    } else if (this._tokenType === 'basic' || !(data.authToken || data.keypair)) {
      // With a token or keys, "basic-and-token" can do without: nobody types a password at a restart.
      throw new MissingCredentialsError('Missing username and password');
    }
  }

  /** After a login without network, the server asks for them when it is back. */
  private holdBasic(data: LoginState, auth?: AuthData): void {
    if (data.authBasic || !auth?.username || !auth.password) return;
    data.authBasic = bytesToBase64(new TextEncoder().encode(`${auth.username}:${auth.password}`));
  }

  /** Authenticates without asking the user for anything. False when nobody is logged in any longer. */
  private async authenticateAgain(data: LoginState): Promise<boolean> {
    clearTimeout(this.nextCheck);
    try {
      const isKnownHere = !!data.authToken || !!data.authBasic;
      await this.authenticateAs(data);
      if (isKnownHere) void this.takeNewRights().catch(warnOfAccount);
      else await this.adoptAccount(data);
      return true;
    } catch (error) {
      return this.goOnWithoutCheck(data, error);
    }
  }

  /** Several requests may find that the token has expired. */
  private renewToken(): Promise<void> {
    this.renewal ??= this.replaceToken().finally(() => (this.renewal = undefined));
    return this.renewal;
  }

  private async replaceToken(): Promise<void> {
    const { data } = this;
    if (!this.isLogin() || !data.authToken) throw new Error(NOT_LOGGED);
    try {
      await this.authenticateAs(data);
    } catch (error) {
      await this.goOnWithoutCheck(data, error);
      throw error;
    }
    await this.saveLocally();
    // A new token is accepted for any key, also when its account is gone or has another one.
    this.accountCheck ??= this.requireAccount(data).finally(() => (this.accountCheck = undefined));
  }

  private async requireAccount(data: LoginState): Promise<void> {
    try {
      await this.takeNewRights();
    } catch (error) {
      warnOfAccount(error);
      if (isRefusedLogin(error)) await this.goOnWithoutCheck(data, error);
    }
  }

  /** False when nobody is logged in any longer. */
  private async goOnWithoutCheck(data: LoginState, error: unknown): Promise<boolean> {
    if (this.data !== data) return false;
    console.error('[account] Authentication failed', error);
    const hasOfflineData = this.settings.hasOfflineFeature();
    const isRefused = isRefusedLogin(error);
    if (error instanceof MissingCredentialsError || (isRefused && !hasOfflineData)) {
      await this.endByServer();
      return false;
    }
    if (hasOfflineData) {
      console.warn('[account] Unable to authenticate on pod: forcing offline mode');
      // What the server has refused it would refuse again: the user decides when to ask.
      this.workOffline({ untilAnswer: !isRefused });
      if (isRefused) this.refusals.next();
    } else this.goOnUnchecked(data);
    return true;
  }

  /** The account may be that of another server, where the user has another number and other rights. */
  private async adoptAccount(data: LoginState): Promise<void> {
    try {
      await this.loadData({ fetchPolicy: 'no-cache' });
    } catch (error) {
      data.authToken = null; // the next check asks for the account again
      throw error;
    }
  }

  /** Nothing says that the stored token is no longer good: the server is asked again while there is a network. */
  private goOnUnchecked(data: LoginState): void {
    if (data.authToken && !this.tokenChanges.value) this.tokenChanges.next(data.authToken);
    this.nextCheck = setTimeout(() => {
      if (this.data !== data || this.network.offline) return;
      this.reauthenticate().catch((error) => console.error('[account] Cannot check', error));
    }, CHECK_AGAIN_MS);
  }

  private workOffline(options: ForceOfflineOptions): void {
    console.info(`[account] Logged in {${this.data.pubkey?.substring(0, 8)}}, offline: true`);
    this.network
      .setForceOffline(true, { showToast: false, ...options })
      .catch((error) => console.error('[account] Cannot work offline', error));
  }

  private async loadAtLogin(username: string, offline: boolean): Promise<void> {
    try {
      await this.loadData({ offline, fetchPolicy: 'network-only' });
    } catch (error) {
      if ((error as AppError).code !== ErrorCodes.LOAD_ACCOUNT_ERROR) throw error;
      const isEmail = !offline && username.includes('@');
      if (isEmail && !(await this.isEmailExists(username).catch(() => Promise.reject(error)))) {
        throw appError('UNKNOWN_ACCOUNT_EMAIL');
      }
      throw appError('BAD_PASSWORD');
    }
  }

  /** Updates the account in place: whoever holds it sees the new values. */
  private hold(account: Account): Account {
    const { data } = this;
    if (account !== data.account) data.account.fromObject(account);
    data.person = undefined;
    const { settings } = data.account;
    settings.locale ||= this.settings.locale;
    settings.latLongFormat ||= this.settings.latLongFormat ?? 'DDMM';
    data.loaded = true;
    return data.account;
  }

  private publishLogin(): Account {
    const { pubkey, account } = this.data;
    const isKnown = !!this.tokenChanges.value || !!this.basicChanges.value;
    // What waits to be sent in the user's name would be refused without credentials.
    this.graphql.setUser(isKnown || this.network.offline ? pubkey : null);
    this.loginEvents.next(account);
    return account;
  }

  private reset(): void {
    this.forget();
    this.graphql.setUser(null);
  }

  private forget(): void {
    const { authToken, authBasic } = this.data;
    this.data = new LoginState();
    this.dropCredentials(!!authToken, !!authBasic);
  }

  private dropCredentials(hadToken: boolean, hadBasic: boolean): void {
    if (hadToken || this.tokenChanges.value) this.tokenChanges.next(null);
    if (hadBasic || this.basicChanges.value) this.basicChanges.next(null);
  }

  /** Brings the image into the browser's cache, for the time without network. */
  private fetchAvatar(avatar: string | undefined): void {
    if (!avatar || !/^https?:\/\//.test(avatar) || this.network.offline) return;
    this.files
      .getImage(avatar, { thumbnail: true })
      .catch((error) => console.warn('[account] Cannot fetch the avatar', error));
  }

  private onRemoteChange(updateDate: DateValue | null | undefined): void {
    // Compared as instants: servers write the same one in several ways.
    const known = this.data.account.updateDate?.valueOf();
    if (known === fromDateISOString(updateDate)?.valueOf()) return;
    this.refresh().catch(warnOfAccount);
  }

  private remoteChanges(): Observable<{ updateAccount: { updateDate?: DateValue | null } | null }> {
    return this.graphql.subscribe({
      query: UPDATE_ACCOUNT_SUBSCRIPTION,
      variables: { interval: 10 },
      error: appError('SUBSCRIBE_ACCOUNT_ERROR', 'ERROR.ACCOUNT.SUBSCRIBE_ACCOUNT_ERROR'),
    });
  }

  private onListenError(error: unknown): void {
    if (!isAccountGone(error)) {
      console.warn('[account] No longer listening to changes of the account', error);
      return;
    }
    console.info('[account] The server no longer knows the user: forced to log out');
    this.endByServer().catch((reason) => console.error('[account] Cannot log out', reason));
  }
}

/** The server's own code stands beside that of the failed request when it has no text for the user. */
function isAccountGone(error: unknown): boolean {
  const { code, serverCode = code } = (error ?? {}) as Partial<AppError>;
  return serverCode === ServerErrorCodes.UNAUTHORIZED || serverCode === ServerErrorCodes.NOT_FOUND;
}

function warnOfAccount(error: unknown): void {
  console.warn('[account] Cannot refresh the account', error);
}
