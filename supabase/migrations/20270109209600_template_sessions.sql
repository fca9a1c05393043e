-- What people say of a template holds on when it leaves the marketplace, or a seller could shed bad ratings and open reports by
-- taking it off and back.
alter table public.patternly_template_ratings drop constraint patternly_template_ratings_template_id_fkey,
  add foreign key (template_id) references public.patternly_templates (id) on delete cascade;
alter table public.patternly_template_views drop constraint patternly_template_views_template_id_fkey,
  add foreign key (template_id) references public.patternly_templates (id) on delete cascade;
alter table public.patternly_abuse_reports drop constraint patternly_abuse_reports_template_id_fkey,
  add foreign key (template_id) references public.patternly_templates (id) on delete cascade;
alter policy report on public.patternly_abuse_reports with check (
  reporter_user_id = (select auth.uid()) and template_id in (select template_id from public.patternly_listings));

-- Who had a template open, and where they wrote. Each window tells of its own person alone.
create table public.patternly_session_events (
  id bigint generated always as identity primary key,
  template_id uuid not null,
  workspace_id uuid not null,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  event_type text not null check (event_type in ('joined', 'left', 'section_lock', 'section_unlock', 'section_edit', 'save', 'version_create')),
  section_id text check (length(section_id) <= 100),
  payload jsonb not null default '{}' check (length(payload::text) <= 10000),
  created_at timestamptz not null default now(),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create index on public.patternly_session_events (template_id, created_at desc);
create index on public.patternly_session_events (user_id);


-- A template that comes back has the figures that it had.
create trigger count after insert on public.patternly_listings for each row execute function app.patternly_count();

select app.lock_table('public.patternly_session_events');
revoke insert, update, delete on public.patternly_session_events from authenticated;
grant insert (template_id, workspace_id, event_type, section_id, payload) on public.patternly_session_events to authenticated;
create policy read on public.patternly_session_events for select to authenticated using (workspace_id = any ((select app.my_workspaces('editor'))::uuid[]));
create policy tell on public.patternly_session_events for insert to authenticated with check (
  workspace_id = any ((select app.my_workspaces('editor'))::uuid[]) and user_id = (select auth.uid()));
create trigger forget after insert on public.patternly_session_events referencing new table as added
  for each statement execute function app.patternly_forget_sessions();
