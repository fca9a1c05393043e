-- Whiteboards: elements and connectors that many people move at once, what is said about them, and snapshots.

create table public.slatewell_boards (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  title text not null check (trim(title) <> '' and length(title) <= 300),
  -- The colour of the canvas; none where it follows the theme.
  background text check (length(background) <= 100),
  -- Shapes as if drawn by hand.
  is_sketchy boolean not null default false,
  -- A picture of the board for lists, in its own folder.
  thumbnail text check (length(thumbnail) <= 500),
  is_public boolean not null default false,
  public_slug text unique,
  public_until timestamptz,
  -- Hidden for a day, and then gone with all that belongs to it.
  deleted_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.slatewell_boards (workspace_id, created_at desc, id);
create index on public.slatewell_boards (created_by) where created_by is not null;
create index on public.slatewell_boards (deleted_at) where deleted_at is not null;

-- Connectors, reactions and groups name elements without a foreign key: they may arrive before them, and an element that
-- was deleted comes back with all that hung on it.
create table public.slatewell_elements (
  id uuid primary key default gen_random_uuid(),
  board_id uuid not null references public.slatewell_boards (id) on delete cascade,
  type text not null check (type ~ '^[A-Za-z0-9-]{1,40}$'),
  x double precision not null default 0 check (abs(x) < 1e9),
  y double precision not null default 0 check (abs(y) < 1e9),
  width double precision not null default 100 check (width > 0 and width < 1e6),
  height double precision not null default 100 check (height > 0 and height < 1e6),
  rotation double precision not null default 0 check (rotation >= 0 and rotation < 360),
  style jsonb not null default '{}' check (jsonb_typeof(style) = 'object' and length(style::text) <= 20000),
  content jsonb not null default '{}' check (jsonb_typeof(content) = 'object' and length(content::text) <= 200000),
  z_index double precision not null default 1 check (abs(z_index) < 1e15),
  parent_id uuid,
  group_id uuid,
  is_locked boolean not null default false,
  is_visible boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.slatewell_elements (board_id, z_index, id);
create index on public.slatewell_elements (created_by) where created_by is not null;

create table public.slatewell_connectors (
  id uuid primary key default gen_random_uuid(),
  board_id uuid not null references public.slatewell_boards (id) on delete cascade,
  from_element_id uuid not null,
  to_element_id uuid not null,
  from_port text not null check (from_port in ('top', 'right', 'bottom', 'left')),
  to_port text not null check (to_port in ('top', 'right', 'bottom', 'left')),
  style text check (length(style) <= 40),
  color text check (length(color) <= 100),
  stroke_width double precision check (stroke_width >= 0 and stroke_width <= 100),
  label text check (length(label) <= 1000),
  start_arrow text check (length(start_arrow) <= 40),
  end_arrow text check (length(end_arrow) <= 40),
  waypoints jsonb not null default '[]' check (jsonb_typeof(waypoints) = 'array' and length(waypoints::text) <= 20000),
  show_label boolean,
  created_at timestamptz not null default now()
);
create index on public.slatewell_connectors (board_id, created_at, id);

create table public.slatewell_comments (
  id uuid primary key default gen_random_uuid(),
  board_id uuid not null references public.slatewell_boards (id) on delete cascade,
  x double precision not null check (abs(x) < 1e9),
  y double precision not null check (abs(y) < 1e9),
  text text not null check (trim(text) <> '' and length(text) <= 10000),
  author_id uuid default auth.uid() references auth.users (id) on delete set null,
  resolved boolean not null default false,
  created_at timestamptz not null default now()
);
create index on public.slatewell_comments (board_id, created_at, id);
create index on public.slatewell_comments (author_id) where author_id is not null;

create table public.slatewell_comment_replies (
  id uuid primary key default gen_random_uuid(),
  comment_id uuid not null references public.slatewell_comments (id) on delete cascade,
  -- That of the comment, so that an open board hears of it.
  board_id uuid not null references public.slatewell_boards (id) on delete cascade,
  text text not null check (trim(text) <> '' and length(text) <= 10000),
  author_id uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.slatewell_comment_replies (comment_id, created_at, id);
create index on public.slatewell_comment_replies (board_id);
create index on public.slatewell_comment_replies (author_id) where author_id is not null;

create table public.slatewell_snapshots (
  id uuid primary key default gen_random_uuid(),
  board_id uuid not null references public.slatewell_boards (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  description text check (length(description) <= 2000),
  -- {elements, connectors}
  snapshot_data jsonb not null check (
    jsonb_typeof(snapshot_data -> 'elements') = 'array' and jsonb_typeof(snapshot_data -> 'connectors') = 'array'
    and length(snapshot_data::text) <= 50000000),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.slatewell_snapshots (board_id, created_at desc, id);
create index on public.slatewell_snapshots (created_by) where created_by is not null;

create table public.slatewell_element_reactions (
  id uuid primary key default gen_random_uuid(),
  element_id uuid not null,
  board_id uuid not null references public.slatewell_boards (id) on delete cascade,
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  emoji text not null check (length(emoji) between 1 and 20),
  created_at timestamptz not null default now(),
  unique (element_id, user_id, emoji)
);
create index on public.slatewell_element_reactions (board_id, created_at, id);
create index on public.slatewell_element_reactions (user_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.slatewell_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path left join public.slatewell_boards b
      on b.id = app.as_id(split_part(path, '/', 4)) and b.workspace_id = app.as_id(split_part(path, '/', 1))
    where b.id is null or split_part(path, '/', 3) not in ('images', 'thumbnails'))
$$;

create or replace function app.slatewell_name_link() returns trigger language plpgsql set search_path = '' as $$
declare
  v_words constant text := regexp_replace(regexp_replace(lower(new.title), '[^a-z0-9]+', '-', 'g'), '^-|-$', '', 'g');
  v_length int := 8;
begin
  if tg_op = 'UPDATE' then new.public_slug := old.public_slug; else new.public_slug := null; end if;
  if not new.is_public or new.public_slug is not null then return new; end if;
  loop
    new.public_slug := left(v_words, 40) || '-' || left(new.id::text, v_length);
    exit when v_length >= 36 or not exists (select from public.slatewell_boards where public_slug = new.public_slug);
    v_length := v_length + 5;
  end loop;
  return new;
end $$;

create or replace function app.slatewell_tell_of_board() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif (old.deleted_at is null) <> (new.deleted_at is null) then
    perform app.happened(new, case when new.deleted_at is null then 'brought_back' else 'deleted' end);
  elsif old.is_public <> new.is_public then
    perform app.happened(new, case when new.is_public then 'shared' else 'link_closed' end);
  else
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title'));
  end if;
  return null;
end $$;

create or replace function app.slatewell_place_reply() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  new.board_id := (select board_id from public.slatewell_comments where id = new.comment_id);
  return new;
end $$;

create or replace function app.slatewell_tell_of_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_comment public.slatewell_comments;
  v_board public.slatewell_boards;
begin
  select * into v_comment from public.slatewell_comments
  where id = app.as_id(coalesce(to_jsonb(new) ->> 'comment_id', new.id::text));
  select * into v_board from public.slatewell_boards where id = v_comment.board_id;
  perform app.happened(v_board, 'commented', array(
    select v_board.created_by union select v_comment.author_id
    union select author_id from public.slatewell_comment_replies where comment_id = v_comment.id
    union select unnest(app.people_named(v_board.workspace_id, new.text))),
    jsonb_build_object('message', left(new.text, 500), 'place', 'boards/' || v_board.id || '?comment=' || v_comment.id));
  return null;
end $$;

create or replace function public.slatewell_shown_board(p_slug text) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object(
    'id', b.id, 'workspace_id', b.workspace_id, 'title', b.title, 'background', b.background, 'is_sketchy', b.is_sketchy,
    'elements', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'type', type, 'x', x, 'y', y, 'width', width, 'height', height,
        'rotation', rotation, 'style', style, 'content', content - 'tags') order by z_index, id), '[]')
      from public.slatewell_elements where board_id = b.id and is_visible),
    'connectors', (
      select coalesce(jsonb_agg(to_jsonb(c) - 'board_id' - 'created_at' order by created_at, id), '[]')
      from public.slatewell_connectors c where board_id = b.id))
  from public.slatewell_boards b
  where b.public_slug = p_slug and b.is_public and b.deleted_at is null and coalesce(b.public_until > now(), true)
$$;

select app.offer('public.slatewell_shown_board(text)', 'service_role');

create or replace function public.slatewell_restore(p_snapshot_id uuid) returns uuid
language plpgsql set search_path = '' as $$
declare
  v_board_id constant uuid := (select board_id from public.slatewell_snapshots where id = p_snapshot_id);
  v_elements public.slatewell_elements[];
  v_connectors public.slatewell_connectors[];
  v_kept uuid;
begin
  -- Nobody comes in between.
  perform from public.slatewell_boards where id = v_board_id for update;
  if not found then raise exception 'You may not change this board, or the snapshot is gone.' using errcode = '42501'; end if;
  insert into public.slatewell_snapshots (board_id, name, snapshot_data)
  select v_board_id, 'Before “' || left(name, 150) || '” was restored', jsonb_build_object(
    'elements', (select coalesce(jsonb_agg(to_jsonb(e) - '{created_at,updated_at}'::text[] order by z_index, id), '[]')
      from public.slatewell_elements e where board_id = v_board_id),
    'connectors', (select coalesce(jsonb_agg(to_jsonb(c) order by created_at, id), '[]')
      from public.slatewell_connectors c where board_id = v_board_id))
  from public.slatewell_snapshots where id = p_snapshot_id
  returning id into v_kept;

  select array(select e from jsonb_populate_recordset(null::public.slatewell_elements, snapshot_data -> 'elements') e),
    array(select c from jsonb_populate_recordset(null::public.slatewell_connectors, snapshot_data -> 'connectors') c)
  into v_elements, v_connectors from public.slatewell_snapshots where id = p_snapshot_id;
  delete from public.slatewell_elements where board_id = v_board_id and id not in (select id from unnest(v_elements));
  delete from public.slatewell_connectors where board_id = v_board_id and id not in (select id from unnest(v_connectors));
  insert into public.slatewell_elements as e
    (id, board_id, type, x, y, width, height, rotation, style, content, z_index, parent_id, group_id, is_locked, is_visible)
  select id, v_board_id, type, x, y, width, height, coalesce(rotation, 0), coalesce(style, '{}'), coalesce(content, '{}'), coalesce(z_index, 1),
    parent_id, group_id, coalesce(is_locked, false), coalesce(is_visible, true)
  from unnest(v_elements)
  on conflict (id) do update set (type, x, y, width, height, rotation, style, content, z_index, parent_id, group_id, is_locked, is_visible)
    = (excluded.type, excluded.x, excluded.y, excluded.width, excluded.height, excluded.rotation, excluded.style, excluded.content,
      excluded.z_index, excluded.parent_id, excluded.group_id, excluded.is_locked, excluded.is_visible)
  where (e.type, e.x, e.y, e.width, e.height, e.rotation, e.style, e.content, e.z_index, e.parent_id, e.group_id, e.is_locked, e.is_visible)
    is distinct from (excluded.type, excluded.x, excluded.y, excluded.width, excluded.height, excluded.rotation, excluded.style, excluded.content,
      excluded.z_index, excluded.parent_id, excluded.group_id, excluded.is_locked, excluded.is_visible);
  insert into public.slatewell_connectors as c
    (id, board_id, from_element_id, to_element_id, from_port, to_port, style, color, stroke_width, label, start_arrow, end_arrow, waypoints, show_label)
  select id, v_board_id, from_element_id, to_element_id, from_port, to_port, style, color, stroke_width, label, start_arrow, end_arrow,
    coalesce(waypoints, '[]'), show_label
  from unnest(v_connectors)
  on conflict (id) do update set (from_element_id, to_element_id, from_port, to_port, style, color, stroke_width, label, start_arrow, end_arrow,
    waypoints, show_label) = (excluded.from_element_id, excluded.to_element_id, excluded.from_port, excluded.to_port, excluded.style, excluded.color,
    excluded.stroke_width, excluded.label, excluded.start_arrow, excluded.end_arrow, excluded.waypoints, excluded.show_label)
  where to_jsonb(c) - 'created_at' <> to_jsonb(excluded) - 'created_at';
  return v_kept;
end $$;

select app.offer('public.slatewell_restore(uuid)', 'authenticated');

create or replace function public.slatewell_care() returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.slatewell_boards where id in (
    select id from public.slatewell_boards where deleted_at < now() - interval '1 day' order by deleted_at limit 20);
  delete from public.slatewell_element_reactions r where created_at < now() - interval '1 day' and id in (
    select r.id from public.slatewell_element_reactions r left join public.slatewell_elements e on e.id = r.element_id
    where e.id is null and r.created_at < now() - interval '1 day' limit 5000);
end $$;

select app.offer('public.slatewell_care()', 'service_role');

create or replace function app.slatewell_plan_care() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('slatewell-care', '{}', date_trunc('hour', now()) + interval '1 hour 35 minutes', 'boards ' || date_trunc('hour', now()))
$$;

create or replace function app.slatewell_remove_files() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('slatewell-remove-files', jsonb_build_object('paths', array_agg(path)))
  from (
    select path, (row_number() over () - 1) / 200 as part from public.stored_uploads
    where starts_with(path, old.workspace_id || '/slatewell/') and split_part(path, '/', 4) = old.id::text
  ) p
  group by part;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.protect_workspace('public.slatewell_boards');
-- They are hidden, and can come back for a day.
revoke delete on public.slatewell_boards from authenticated;
select app.touches('public.slatewell_boards');
create trigger name_link before insert or update on public.slatewell_boards for each row execute function app.slatewell_name_link();
create trigger remove_files after delete on public.slatewell_boards for each row execute function app.slatewell_remove_files();
select app.keep_list('public.slatewell_boards', 'workspace_id');

-- Members look, comment and react; editors draw.
select app.protect_by(t, 'board_id in (select id from public.slatewell_boards)',
  $$board_id in (select id from public.slatewell_boards where workspace_id = any ((select app.my_workspaces('editor'))::uuid[]))$$)
from unnest('{public.slatewell_elements,public.slatewell_connectors,public.slatewell_snapshots}'::regclass[]) t;
revoke update on public.slatewell_snapshots from authenticated;
select app.touches('public.slatewell_elements');
select app.keep_list('public.slatewell_elements', 'board_id'), app.keep_list('public.slatewell_connectors', 'board_id');

select app.lock_table('public.slatewell_comments'), app.lock_table('public.slatewell_comment_replies'),
  app.lock_table('public.slatewell_element_reactions');
create policy read on public.slatewell_comments for select to authenticated using (board_id in (select id from public.slatewell_boards));
create policy add on public.slatewell_comments for insert to authenticated
  with check (author_id = (select auth.uid()) and board_id in (select id from public.slatewell_boards));
create policy settle on public.slatewell_comments for update to authenticated using (author_id = (select auth.uid())
  and board_id in (select id from public.slatewell_boards) or board_id in (
  select id from public.slatewell_boards where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));
create policy remove on public.slatewell_comments for delete to authenticated using (author_id = (select auth.uid())
  and board_id in (select id from public.slatewell_boards) or board_id in (
  select id from public.slatewell_boards where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));
revoke insert, update on public.slatewell_comments from authenticated;
grant insert (id, board_id, x, y, text, author_id), update (resolved) on public.slatewell_comments to authenticated;

create policy read on public.slatewell_comment_replies for select to authenticated using (board_id in (select id from public.slatewell_boards));
create policy add on public.slatewell_comment_replies for insert to authenticated
  with check (author_id = (select auth.uid()) and board_id in (select id from public.slatewell_boards));
create policy remove on public.slatewell_comment_replies for delete to authenticated using (author_id = (select auth.uid()) and board_id in (select id from public.slatewell_boards));
revoke insert, update on public.slatewell_comment_replies from authenticated;
grant insert (id, comment_id, text, author_id) on public.slatewell_comment_replies to authenticated;

create policy read on public.slatewell_element_reactions for select to authenticated using (board_id in (select id from public.slatewell_boards));
create policy add on public.slatewell_element_reactions for insert to authenticated
  with check (user_id = (select auth.uid()) and board_id in (select id from public.slatewell_boards));
create policy remove on public.slatewell_element_reactions for delete to authenticated using (user_id = (select auth.uid()));
revoke insert, update on public.slatewell_element_reactions from authenticated;
grant insert (id, element_id, board_id, user_id, emoji) on public.slatewell_element_reactions to authenticated;

select app.open_folder('slatewell', 'app.slatewell_may_use_files');
select app.open_channels('slatewell-', 'public.slatewell_boards'), app.open_channels('slatewell-pointers-', 'public.slatewell_boards');
select app.repeat_work('slatewell-care', 'app.slatewell_plan_care');
select app.slatewell_plan_care();

select app.keep_history('public.slatewell_boards', 'slatewell', 'board', 'title', 'boards/{id}', p_remains => 'viewer');
create trigger tell after insert or update on public.slatewell_boards for each row execute function app.slatewell_tell_of_board();
create trigger a_place before insert on public.slatewell_comment_replies for each row execute function app.slatewell_place_reply();
create trigger tell after insert on public.slatewell_comments for each row execute function app.slatewell_tell_of_comment();
create trigger tell after insert on public.slatewell_comment_replies for each row execute function app.slatewell_tell_of_comment();
select app.announce('public.slatewell_boards', 'public.slatewell_comments', 'public.slatewell_comment_replies', 'public.slatewell_element_reactions');
