import { resources } from '../../resources.ts';
import { barButton } from '../shared/editor.ts';
import { notifications, profileFields, publicProfile } from '../shared/profile-form.ts';
import { tabPage } from './header.ts';

/** The membership card. What it says lies over the club's picture, which is darkened while the card is not valid. */
const card = {
  class: 'IonCard',
  name: 'cardTessera',
  className: 'tessera-morvisco',
  style: { border: '1px solid #fff', borderRadius: '7px', margin: '16px auto' },
  _on: { onClick: 'apriTesseramento' },
  children: [
    {
      class: 'IonCardSection',
      name: 'CardContent',
      type: 'content',
      className: 'tessera-morvisco-bg',
      style: { position: 'relative', height: '100%', padding: '0' },
      children: [
        {
          class: 'Container',
          name: 'backdrop',
          visible: false,
          style: {
            position: 'absolute',
            top: '0',
            left: '0',
            width: '100%',
            height: '100%',
            backgroundColor: '#000',
            opacity: 0.5,
          },
        },
        {
          class: 'Container',
          name: 'cntNomeUteCrd',
          style: { position: 'relative', width: '100%', padding: '12px' },
          children: [{ class: 'IonText', name: 'txtNomeUteCrd', type: 'h2', style: { color: '#fff' } }],
        },
        {
          class: 'Container',
          name: 'cntAnnoAttivoCrd',
          className: 'tessera-numero',
          children: [{ class: 'IonText', name: 'txtAnnoAttivoCrd', type: 'h1', style: { color: '#fff' } }],
        },
        {
          class: 'Container',
          name: 'cntPallinoPagato',
          visible: false,
          className: 'rounded-circle bg-danger',
          style: {
            position: 'absolute',
            top: '10px',
            right: '10px',
            width: '20px',
            height: '20px',
            border: '2px solid #fff',
            zIndex: 10,
          },
        },
      ],
    },
  ],
} as const;

const link = <const N extends string, const H extends string>(name: N, innerText: string, handler: H) =>
  ({
    class: 'IonItem',
    name,
    type: 'button',
    _on: { onClick: handler },
    children: [{ class: 'IonLabel', name: 'IonLabel', innerText, color: 'secondary' }],
  }) as const;

export const profileTab = {
  class: 'IonTab',
  name: 'TabProfilo',
  title: 'Profilo',
  icon: 'contact',
  children: [
    tabPage(
      [barButton('btnSalva', 'checkmark-circle', 'Salva', 'salvaProfilo')],
      [
        card,
        { class: 'IonList', name: 'IonListProfilo', className: 'narrow', children: profileFields },
        {
          class: 'IonList',
          name: 'IonListBike',
          className: 'narrow',
          children: [
            { class: 'IonItem', name: 'Divider', type: 'divider', color: 'dark' },
            link('LeMieMTB', 'Le mie MTB', 'apriBici'),
            link('itmCertificato', 'Certificato medico', 'apriCertificato'),
          ],
        },
        { class: 'IonList', name: 'ionListInfoProfilo', className: 'narrow', children: publicProfile },
        { class: 'IonList', name: 'IonListNotifiche', className: 'narrow', children: notifications },
        {
          class: 'Container',
          name: 'AvatarContainer',
          className: 'd-flex justify-content-center bg-dark padding narrow',
          children: [
            {
              class: 'Image',
              name: 'Avatar',
              className: 'avatar',
              src: resources.Avatar,
              alt: 'La tua foto',
              _on: { onClick: 'cambiaFoto' },
            },
            {
              class: 'Container',
              name: 'cntFotoCertificato',
              visible: false,
              style: { width: '120px', height: '120px' },
              _on: { onClick: 'cambiaCertificato' },
              children: [{ class: 'IonText', name: 'txtCertificato', innerText: 'Carica Certificato' }],
            },
          ],
        },
        {
          class: 'Container',
          name: 'Container',
          className: 'padding narrow',
          children: [
            {
              class: 'IonButton',
              name: 'btnCambiaPassword',
              label: 'CAMBIA PASSWORD',
              color: 'primary',
              block: true,
              round: true,
              _on: { onClick: 'cambiaPassword' },
            },
            {
              class: 'IonButton',
              name: 'bntLogout',
              label: 'LOGOUT',
              color: 'danger',
              block: true,
              round: true,
              _on: { onClick: 'esci' },
            },
          ],
        },
      ],
    ),
  ],
} as const;
