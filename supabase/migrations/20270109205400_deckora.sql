-- Presentations: slides on which several people work, what is said about them, versions, and links for people outside.

create table public.deckora_presentations (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  -- {colors, fonts}; what it leaves open is that of the usual theme.
  theme jsonb check (jsonb_typeof(theme) = 'object' and length(theme::text) <= 5000),
  -- Hidden for a day, and then gone with all that belongs to it.
  deleted_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.deckora_presentations (workspace_id, created_at desc, id);
create index on public.deckora_presentations (created_by) where created_by is not null;
create index on public.deckora_presentations (deleted_at) where deleted_at is not null;

create table public.deckora_slides (
  id uuid primary key default gen_random_uuid(),
  presentation_id uuid not null references public.deckora_presentations (id) on delete cascade,
  -- A slide that moves between two others gets a place between theirs, so that nobody else's has to change.
  position double precision not null default 0 check (abs(position) < 1e15),
  elements jsonb not null default '[]' check (jsonb_typeof(elements) = 'array' and length(elements::text) <= 4000000),
  background jsonb check (jsonb_typeof(background) = 'object' and length(background::text) <= 5000),
  transition text not null default 'none' check (transition in ('none', 'fade', 'slide', 'zoom', 'flip', 'push', 'morph')),
  notes text not null default '' check (length(notes) <= 50000),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.deckora_slides (presentation_id, position, id);

create table public.deckora_themes (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 100),
  colors jsonb not null check (jsonb_typeof(colors) = 'object' and length(colors::text) <= 2000),
  fonts jsonb not null check (jsonb_typeof(fonts) = 'object' and length(fonts::text) <= 2000),
  created_at timestamptz not null default now()
);
create index on public.deckora_themes (user_id, name);

create table public.deckora_user_templates (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 200),
  description text check (length(description) <= 2000),
  category text check (length(category) <= 40),
  theme jsonb not null check (jsonb_typeof(theme) = 'object' and length(theme::text) <= 5000),
  -- [{elements, background, notes}]
  slides jsonb not null check (jsonb_typeof(slides) = 'array' and length(slides::text) <= 20000000),
  created_at timestamptz not null default now()
);
create index on public.deckora_user_templates (user_id, created_at desc);

-- A slide that was deleted comes back with what was said about it, so comments hang on the deck.
create table public.deckora_comments (
  id uuid primary key default gen_random_uuid(),
  presentation_id uuid not null references public.deckora_presentations (id) on delete cascade,
  slide_id uuid not null,
  element_id text check (length(element_id) <= 100),
  user_id uuid default auth.uid() references auth.users (id) on delete set null,
  -- Of somebody outside, who proved it.
  author_email text check (length(author_email) <= 320),
  content text not null check (trim(content) <> '' and length(content) <= 10000),
  position_x double precision not null default 960 check (abs(position_x) < 1e6),
  position_y double precision not null default 540 check (abs(position_y) < 1e6),
  resolved boolean not null default false,
  created_at timestamptz not null default now()
);
create index on public.deckora_comments (presentation_id, created_at, id);
create index on public.deckora_comments (slide_id);
create index on public.deckora_comments (user_id) where user_id is not null;

create table public.deckora_versions (
  id uuid primary key default gen_random_uuid(),
  presentation_id uuid not null references public.deckora_presentations (id) on delete cascade,
  version_number int not null,
  label text not null check (length(label) <= 300),
  theme jsonb,
  slides_snapshot jsonb not null check (jsonb_typeof(slides_snapshot) = 'array'),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (presentation_id, version_number)
);
create index on public.deckora_versions (created_by) where created_by is not null;

-- Links for people outside: one for anybody, and one for each address.
create table public.deckora_shares (
  id uuid primary key default gen_random_uuid(),
  presentation_id uuid not null references public.deckora_presentations (id) on delete cascade,
  token text not null default replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', ''),
  is_public_link boolean not null generated always as (email is null) stored,
  email text check (email = lower(trim(email)) and email like '%_@_%' and length(email) <= 320),
  permission text not null default 'view' check (permission in ('view', 'comment')),
  is_active boolean not null default true,
  expires_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  -- Whoever says something has a name.
  check (email is not null or permission = 'view')
);
create unique index on public.deckora_shares (presentation_id, coalesce(email, '')) where is_active;
create index on public.deckora_shares (presentation_id, created_at desc);
create index on public.deckora_shares (created_by) where created_by is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.deckora_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path left join public.deckora_presentations d
      on d.id = app.as_id(split_part(path, '/', 4)) and d.workspace_id = app.as_id(split_part(path, '/', 1))
    where d.id is null or split_part(path, '/', 3) <> 'images')
$$;

create or replace function app.deckora_tell_of_deck() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif (old.deleted_at is null) <> (new.deleted_at is null) then
    perform app.happened(new, case when new.deleted_at is null then 'brought_back' else 'deleted' end);
  else
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title'));
  end if;
  return null;
end $$;

create or replace function app.deckora_tell_of_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_deck public.deckora_presentations;
begin
  select * into v_deck from public.deckora_presentations where id = new.presentation_id;
  perform app.happened(v_deck, 'commented', array(
    select v_deck.created_by union select user_id from public.deckora_comments where slide_id = new.slide_id
    union select unnest(app.people_named(v_deck.workspace_id, new.content))),
    jsonb_build_object('message', left(new.content, 500), 'place', 'decks/' || v_deck.id || '?slide=' || new.slide_id));
  return null;
end $$;

create or replace function public.deckora_covers(p_workspace_id uuid) returns setof public.deckora_slides
language sql stable set search_path = '' as $$
  select s.* from public.deckora_presentations d
  cross join lateral (
    select * from public.deckora_slides where presentation_id = d.id order by position, id limit 1) s
  where d.workspace_id = p_workspace_id and d.deleted_at is null
  order by d.updated_at desc limit 300
$$;

select app.offer('public.deckora_covers(uuid)', 'authenticated');

create or replace function app.deckora_slides_of(p_presentation_id uuid) returns jsonb language sql stable set search_path = '' as $$
  select coalesce(jsonb_agg(jsonb_build_object('id', id, 'position', position, 'elements', elements, 'background', background,
    'transition', transition, 'notes', notes) order by position, id), '[]')
  from public.deckora_slides where presentation_id = p_presentation_id
$$;

create or replace function public.deckora_save_version(p_presentation_id uuid, p_label text default null) returns jsonb
language plpgsql set search_path = '' as $$
declare v_version public.deckora_versions;
begin
  perform from public.deckora_presentations where id = p_presentation_id for update;
  if not found then raise exception 'You may not change this presentation.' using errcode = '42501'; end if;
  insert into public.deckora_versions (presentation_id, version_number, label, theme, slides_snapshot)
  select d.id, n, coalesce(nullif(trim(p_label), ''), 'Version ' || n), d.theme, app.deckora_slides_of(d.id)
  from public.deckora_presentations d,
    (select coalesce(max(version_number), 0) + 1 as n from public.deckora_versions where presentation_id = p_presentation_id) c
  where d.id = p_presentation_id
  returning * into v_version;
  return jsonb_build_object('id', v_version.id, 'version_number', v_version.version_number, 'label', v_version.label);
end $$;

select app.offer('public.deckora_save_version(uuid,text)', 'authenticated');

create or replace function public.deckora_restore(p_version_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_version public.deckora_versions;
  v_kept uuid;
begin
  select * into v_version from public.deckora_versions where id = p_version_id;
  if not found then raise exception 'This version is gone.' using errcode = '42501'; end if;
  if v_version.slides_snapshot = '[]' then raise exception 'Version snapshot is empty' using errcode = '22023'; end if;
  v_kept := (public.deckora_save_version(v_version.presentation_id, 'Before “' || left(v_version.label, 150) || '” was restored') ->> 'id')::uuid;
  delete from public.deckora_slides where presentation_id = v_version.presentation_id
    and id not in (select (s ->> 'id')::uuid from jsonb_array_elements(v_version.slides_snapshot) s);
  insert into public.deckora_slides as t (id, presentation_id, position, elements, background, transition, notes)
  select (s ->> 'id')::uuid, v_version.presentation_id, coalesce((s ->> 'position')::double precision, n - 1),
    coalesce(s -> 'elements', '[]'), nullif(s -> 'background', 'null'), coalesce(s ->> 'transition', 'none'), coalesce(s ->> 'notes', '')
  from jsonb_array_elements(v_version.slides_snapshot) with ordinality i (s, n)
  on conflict (id) do update set (position, elements, background, transition, notes)
    = (excluded.position, excluded.elements, excluded.background, excluded.transition, excluded.notes)
  where t.presentation_id = v_version.presentation_id
    and (t.position, t.elements, t.background, t.transition, t.notes)
      is distinct from (excluded.position, excluded.elements, excluded.background, excluded.transition, excluded.notes);
  if v_version.theme is not null then
    update public.deckora_presentations set theme = v_version.theme
    where id = v_version.presentation_id and theme is distinct from v_version.theme;
  end if;
  return v_kept;
end $$;

select app.offer('public.deckora_restore(uuid)', 'authenticated');

create or replace function public.deckora_shown_deck(p_presentation_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', d.id, 'workspace_id', d.workspace_id, 'title', d.title, 'theme', d.theme, 'slides', (
    select coalesce(jsonb_agg(jsonb_build_object('id', id, 'elements', elements, 'background', background, 'transition', transition)
      order by position, id), '[]')
    from public.deckora_slides where presentation_id = d.id))
  from public.deckora_presentations d where d.id = p_presentation_id and d.deleted_at is null
$$;

select app.offer('public.deckora_shown_deck(uuid)', 'service_role');

create or replace function public.deckora_comment_by_link(p_share_id uuid, p_slide_id uuid, p_content text) returns void
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.deckora_comments (presentation_id, slide_id, user_id, author_email, content)
  select s.presentation_id, l.id, null, h.email, p_content
  from public.deckora_shares h join public.deckora_slides l on l.presentation_id = h.presentation_id and l.id = p_slide_id
    cross join lateral (select h.presentation_id) s
  where h.id = p_share_id and h.is_active and h.permission = 'comment' and h.email is not null
    and (select count(*) from public.deckora_comments c where c.presentation_id = h.presentation_id and c.author_email = h.email
      and c.created_at > now() - interval '1 hour') < 60;
  if not found then raise exception 'This comment can’t be taken.' using errcode = '42501'; end if;
end $$;

select app.offer('public.deckora_comment_by_link(uuid,uuid,text)', 'service_role');

create or replace function public.deckora_care() returns void language sql security definer set search_path = '' as $$
  delete from public.deckora_presentations where id in (
    select id from public.deckora_presentations where deleted_at < now() - interval '1 day' order by deleted_at limit 20)
$$;

select app.offer('public.deckora_care()', 'service_role');

create or replace function app.deckora_plan_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('deckora-care', '{}', date_trunc('hour', now()) + interval '1 hour 40 minutes', 'decks ' || date_trunc('hour', now()))
$$;

create or replace function app.deckora_remove_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('deckora-remove-files', jsonb_build_object('paths', array_agg(path)))
  from (
    select path, (row_number() over () - 1) / 200 as part from public.stored_uploads
    where starts_with(path, old.workspace_id || '/deckora/') and split_part(path, '/', 4) = old.id::text
  ) p
  group by part;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.protect_workspace('public.deckora_presentations');
-- They are hidden, and can come back for a day.
revoke delete on public.deckora_presentations from authenticated;
select app.touches('public.deckora_presentations');
create trigger remove_files after delete on public.deckora_presentations for each row execute function app.deckora_remove_files();
select app.keep_list('public.deckora_presentations', 'workspace_id');
select app.keep_history('public.deckora_presentations', 'deckora', 'deck', 'title', 'decks/{id}', p_remains => 'viewer');
create trigger tell after insert or update of title, deleted_at on public.deckora_presentations
  for each row execute function app.deckora_tell_of_deck();

-- Members look and comment; editors write, keep versions and share.
select app.protect_by(t, 'presentation_id in (select id from public.deckora_presentations)',
  $$presentation_id in (select id from public.deckora_presentations where workspace_id = any ((select app.my_workspaces('editor'))::uuid[]))$$)
from unnest('{public.deckora_slides,public.deckora_versions,public.deckora_shares}'::regclass[]) t;
select app.touches('public.deckora_slides');
select app.keep_list('public.deckora_slides', 'presentation_id');
revoke update on public.deckora_versions from authenticated;
grant update (label) on public.deckora_versions to authenticated;
revoke update on public.deckora_shares from authenticated;
grant update (permission, expires_at) on public.deckora_shares to authenticated;
select app.open_outside('public.deckora_shares', 'deck', true);
-- Which links there are, editors alone know.
drop policy if exists read on public.deckora_shares;
create policy read on public.deckora_shares for select to authenticated using (presentation_id in (
  select id from public.deckora_presentations where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));

select app.protect_personal('public.deckora_themes'), app.protect_personal('public.deckora_user_templates');

select app.lock_table('public.deckora_comments');
create policy read on public.deckora_comments for select to authenticated using (presentation_id in (select id from public.deckora_presentations));
create policy add on public.deckora_comments for insert to authenticated
  with check (user_id = (select auth.uid()) and presentation_id in (select id from public.deckora_presentations));
create policy settle on public.deckora_comments for update to authenticated using (presentation_id in (
  select id from public.deckora_presentations where workspace_id = any ((select app.my_workspaces('editor'))::uuid[]))
  or user_id = (select auth.uid()) and presentation_id in (select id from public.deckora_presentations));
-- Nobody takes back what somebody else said, but those who manage the workspace.
create policy remove on public.deckora_comments for delete to authenticated using (presentation_id in (
  select id from public.deckora_presentations where workspace_id = any ((select app.my_workspaces('admin'))::uuid[]))
  or user_id = (select auth.uid()) and presentation_id in (select id from public.deckora_presentations));
revoke insert, update on public.deckora_comments from authenticated;
grant insert (id, presentation_id, slide_id, element_id, user_id, content, position_x, position_y), update (resolved)
  on public.deckora_comments to authenticated;
create trigger tell after insert on public.deckora_comments for each row execute function app.deckora_tell_of_comment();
select app.announce('public.deckora_comments', 'public.deckora_shares', 'public.deckora_versions');

select app.open_folder('deckora', 'app.deckora_may_use_files');
select app.open_channels('deckora-', 'public.deckora_presentations'), app.open_channels('deckora-pointers-', 'public.deckora_presentations');
select app.repeat_work('deckora-care', 'app.deckora_plan_care');
select app.deckora_plan_care();
