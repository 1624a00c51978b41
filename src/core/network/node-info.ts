import { HttpClient } from '@angular/common/http';
import type { Peer } from './peer';

export interface NodeInfo {
  softwareName?: string;
  softwareVersion?: string;
  nodeLabel?: string;
  nodeName?: string;
}

export class NodeInfoUtils {
  static getNodeInfo(_http: HttpClient, _peer: Peer | string): Promise<NodeInfo> {
    throw new Error('to come');
  }
}
