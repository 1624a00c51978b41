import { inject, Injectable } from '@angular/core';
import { NEVER } from 'rxjs';
import { ConfigService } from '@core/config/config.service';
import { Configuration } from '@core/config/configuration';
import { DataServiceOptions } from '@core/services/data-service';
import { CodedDataService } from '@referential/form/referential-editor';

/** For the editor: a server has one configuration, whatever its number is. */
@Injectable({ providedIn: 'root' })
export class ConfigurationDataService implements CodedDataService<Configuration> {
  private readonly configService = inject(ConfigService);

  /** A new one only when the server has none: saved, it would replace all options. */
  async load(_id: number, options?: DataServiceOptions): Promise<Configuration> {
    const { fetchPolicy } = options ?? {};
    return (await this.configService.loadDefault({ fetchPolicy })) ?? new Configuration();
  }

  save(config: Configuration): Promise<Configuration> {
    return this.configService.save(config);
  }

  delete(config: Configuration): Promise<never> {
    return this.configService.delete(config);
  }

  listenChanges = () => NEVER;

  existsByLabel(label: string): Promise<boolean> {
    return this.configService.existsByLabel(label);
  }
}
