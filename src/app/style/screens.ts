import { resources } from '../resources.ts';

/** What single screens show, or several of them. */

export const screens = `
/* What several screens show */

.header-logo {
  display: block;
  width: 210px;
}
[data-look="ios"] .header-logo {
  width: 200px;
}
.event-row {
  position: relative;
  padding-bottom: 10px;
}
.event-row::after {
  position: absolute;
  right: 0;
  bottom: 0;
  left: 10px;
  border-bottom: 1px solid $darksoft2;
  content: "";
}
.event-row:last-child::after {
  display: none;
}
.event-card {
  margin-right: 0;
  margin-left: 0;
  width: 100%;
}
.month,
.day,
.hour {
  display: block;
  text-align: center;
}
.day {
  font-size: 20px;
}
.upload-container {
  display: flex;
  align-items: center;
  justify-content: center;
  height: 150px;
  border: 2px dashed $vibrant;
  border-radius: 12px;
}
.upload-container ion-icon {
  font-size: 60px;
}
.partecipanti {
  display: flex;
  flex-wrap: wrap;
  gap: 4px;
}
.partecipanti img {
  width: 40px;
  height: 40px;
  border-radius: 50%;
  object-fit: cover;
}
.more-rows {
  display: none;
}
.button-secondary,
.button-vibrant,
.badge-secondary,
[data-look="ios"] ion-segment[secondary] .segment-activated {
  color: $dark;
}
.item-indirizzo-ghost,
.item-indirizzo-ghost .text-input {
  opacity: 1;
}
/* A disabled field keeps taps from its row. */
.item-indirizzo-ghost .text-input {
  padding-right: 32px; /* the pin's room */
  text-overflow: ellipsis;
  pointer-events: none;
}
.item-indirizzo-ghost ion-icon {
  position: absolute;
  right: 8px;
  bottom: 0;
}
.autocomplete-list,
.ion-autocomplete-cmp ion-list {
  background: $dark;
}
.ion-autocomplete-cmp .item-marked {
  background: $darksoft2;
}
.gm-style-iw p {
  margin-top: 0;
  color: $dark;
}

/* Start */

.intro {
  position: relative;
  max-width: 400px;
  margin: 0 auto;
  padding-bottom: 20px;
  text-align: center;
}
.narrow {
  max-width: 520px;
  margin-right: auto;
  margin-left: auto;
}
.intro-logo {
  display: block;
  width: min(250px, 38svh);
  margin: min(70px, 12svh) auto min(250px, 18svh);
}
.splash {
  position: relative;
  padding: 20vh 24px 0;
}

.bg-intro {
  overflow: hidden;
}
.bg-intro::before {
  position: absolute;
  inset: 0;
  background: url('${resources.track}') 50% 30% / 130% no-repeat;
  opacity: 0.2;
  content: "";
}
.avatar {
  width: 120px;
  height: 120px;
  border-radius: 50%;
  object-fit: cover;
}
.view-login::before {
  position: absolute;
  inset: 0;
  background: url('${resources['bg-faces']}') 50% / cover no-repeat;
  opacity: 0.1;
  content: "";
}

.image-zoom .alert-wrapper {
  width: 94%;
  max-width: 700px;
}
.image-zoom img {
  display: block;
  max-width: 100%;
  max-height: 70vh;
  margin: 0 auto;
}

/* Who takes part */

.partecipanti-wizard {
  display: flex;
  flex-wrap: wrap;
}
.box-partecipante {
  position: relative;
  width: 33.33%;
  padding: 8px;
  text-align: center;
}
.user-photo {
  display: inline-block;
  width: 56px;
  height: 56px;
  border-radius: 50%;
  object-fit: cover;
}
.user-status {
  position: absolute;
  top: 50px;
  left: calc(50% + 14px);
  width: 12px;
  height: 12px;
  border-radius: 50%;
  background: $green;
}
.box-partecipante > * {
  transition:
    opacity 100ms,
    filter 100ms;
}
.box-partecipante.inactive > * {
  opacity: 0.5;
}
.box-partecipante.inactive .user-photo {
  filter: grayscale(1);
  opacity: 1;
}
.box-partecipante.inactive .user-status {
  background: $danger;
}
.iframe-video {
  width: 100%;
  border: 4px solid #fff;
}

/* Timeline */

.storia-template {
  display: flex;
  padding: 0 12px 0 8px;
}
.storia-data {
  flex: none;
  width: 5.8ch; /* phones that enlarge letters leave "em" as it is */
  padding-top: 12px;
  font-size: 1.4rem;
  text-align: right;
  white-space: nowrap;
}
.storia-box {
  flex: 1;
  min-width: 0;
}
.storia-box .button {
  font-size: 1.4rem;
}
.storia-img {
  flex: none;
  width: 56px;
  height: 56px;
  border-radius: 6px;
  object-fit: cover;
}
.timeline-cnt {
  position: relative;
  flex: none;
  width: 25px;
}
.timeline {
  position: absolute;
  top: 0;
  bottom: 0;
  left: 11px;
  width: 2px;
  background: $darksoft2;
}
.timeline-bullet {
  position: absolute;
  top: 18px;
  left: 8px;
  width: 8px;
  height: 8px;
  border-radius: 50%;
  background: $darksoft2;
}

/* Membership card */

.tessera-morvisco {
  position: relative;
  overflow: hidden;
  width: 300px;
  height: 182px;
  margin: 0 auto;
  border-radius: 12px;
}
.tessera-morvisco-bg {
  background: url('${resources['tessera-cvr']}') 50% / cover no-repeat;
}
.tessera-profilo {
  display: flex;
  align-items: center;
}
.tessera-avatar {
  flex: none;
  width: 60px;
  height: 60px;
  border: 3px solid #000;
  border-radius: 14px;
  object-fit: cover;
}
.tessera-dati,
.tessera-dati p {
  font-size: 10px;
  letter-spacing: 4px;
}
.tessera-numero {
  position: absolute;
  right: 10px;
  bottom: 8px;
  z-index: 1;
  color: #fff;
  font-size: 7px;
}

.ifrTrail {
  width: 100%;
  height: 100%;
  border: 0;
}
[data-look="ios"] .ifrTrail {
  height: calc(100% - 10px);
}

@media (min-width: 1200px) {
  body {
    background: #e9eaec;
  }
  #app-ui {
    position: absolute;
    top: 10px;
    bottom: 10px;
    left: 50%;
    width: 1200px;
    height: auto;
    margin-left: -600px;
    box-shadow: 0 4px 30px rgb(0 0 0 / 35%);
  }
}

/* Ready-made lists and forms */

.menu-hilight {
  background-color: $darksoft2;
}
.smart-list-template-list .list-btn {
  margin: 0;
}
.smart-list-template-list .item-no-cover .item-cover {
  display: none;
}
.smart-list-template-list .row-empty ion-label {
  text-decoration: underline;
}
.smart-list-template-list-searcher,
.search-tb {
  padding: 0;
}
.login-bar {
  width: 400px;
  max-width: 100%;
  margin: 0 auto;
}
@media (min-width: 400px) {
  .smart-list-template-list ion-label[fixed],
  .ion-smart-form ion-label[fixed] {
    flex-basis: 160px;
    width: 160px;
  }
}
.ion-smart-form ion-select,
.ion-smart-form textarea {
  width: 100%;
  max-width: 100%;
}
`;
