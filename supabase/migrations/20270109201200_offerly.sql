-- Sales pages in sections, the links that open them, and what is read.

create table public.offerly_content_sections (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  page text not null check (page in ('docs', 'proposal', 'sales')),
  title text not null check (trim(title) <> '' and length(title) <= 300),
  body jsonb check (jsonb_typeof(body) = 'object' and length(body::text) <= 1000000),
  -- Counts the changes of the text.
  body_revision int not null default 0,
  position double precision not null default extract(epoch from now()),
  status text not null default 'draft' check (status in ('draft', 'published')),
  -- What visitors read, as it was when somebody published it.
  published_title text,
  published_body jsonb,
  published_at timestamptz,
  has_changes boolean not null generated always as (
    status = 'published' and (title is distinct from published_title or body is distinct from published_body)) stored,
  publish_at timestamptz,
  expire_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  check (status = 'published' or (published_title is null and published_body is null))
);
create index on public.offerly_content_sections (workspace_id, page, position, id);
create index on public.offerly_content_sections (created_by) where created_by is not null;

create table public.offerly_templates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  type text not null default 'proposal' check (type in ('docs', 'proposal', 'sales')),
  description text check (length(description) <= 2000),
  content jsonb check (jsonb_typeof(content) = 'object' and length(content::text) <= 1000000),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.offerly_templates (workspace_id, name, id);
create index on public.offerly_templates (created_by) where created_by is not null;

create table public.offerly_comments (
  id uuid primary key default gen_random_uuid(),
  section_id uuid not null references public.offerly_content_sections (id) on delete cascade,
  parent_id uuid,
  user_id uuid default auth.uid() references auth.users (id) on delete set null,
  content text not null check (trim(content) <> '' and length(content) <= 10000),
  is_resolved boolean not null default false,
  resolved_by uuid references auth.users (id) on delete set null,
  resolved_at timestamptz,
  created_at timestamptz not null default now(),
  unique (id, section_id),
  foreign key (parent_id, section_id) references public.offerly_comments (id, section_id) on delete set null (parent_id)
);
create index on public.offerly_comments (section_id, created_at);
create index on public.offerly_comments (parent_id) where parent_id is not null;
create index on public.offerly_comments (user_id) where user_id is not null;

create table public.offerly_settings (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  key text not null check (key ~ '^[a-z]+\.[A-Za-z]{1,60}$'),
  value jsonb not null check (length(value::text) <= 2000),
  updated_by uuid references auth.users (id) on delete set null,
  primary key (workspace_id, key)
);

create table public.offerly_shared_links (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  slug text not null unique default left(encode(sha256(gen_random_uuid()::text::bytea), 'hex'), 16) check (slug ~ '^[0-9a-f]{16}$'),
  token text not null generated always as (slug) stored,
  target text not null check (target in ('docs', 'proposal', 'sales')),
  title text not null check (trim(title) <> '' and length(title) <= 300),
  is_active boolean not null default true,
  expires_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.offerly_shared_links (workspace_id, created_at desc, id);
create index on public.offerly_shared_links (created_by) where created_by is not null;

create table public.offerly_page_views (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  link_id uuid references public.offerly_shared_links (id) on delete cascade,
  page text not null check (page in ('docs', 'proposal', 'sales')),
  session_id text check (length(session_id) <= 100),
  referrer text check (length(referrer) <= 2000),
  seconds int not null default 0,
  -- The seconds that each section was in front, by its id.
  reading jsonb not null default '{}',
  created_at timestamptz not null default now()
);
create index on public.offerly_page_views (workspace_id, created_at);
create index on public.offerly_page_views (link_id);

create table public.offerly_downloads (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  link_id uuid references public.offerly_shared_links (id) on delete cascade,
  document_name text not null,
  format text not null check (length(format) <= 20),
  created_at timestamptz not null default now()
);
create index on public.offerly_downloads (workspace_id, created_at);
create index on public.offerly_downloads (link_id);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.visit_source(p_referrer text) returns text language sql immutable set search_path = '' as $$
  select case
    when coalesce(p_referrer, '') = '' then 'Direct'
    when host is null then 'Other'
    when host like '%google%' then 'Google'
    when host like '%linkedin%' then 'LinkedIn'
    when host like '%twitter%' or host ~ '(^|\.)(x\.com|t\.co)$' then 'Twitter/X'
    else host end
  from (select lower(substring(p_referrer from '^[A-Za-z][A-Za-z0-9+.-]*://(?:[^/?#@]*@)?([^/?#:]+)')) as host) r
$$;

create or replace function public.offerly_figures(p_workspace_id uuid, p_days int) returns jsonb
language sql stable security definer set search_path = '' as $$
  with asked as (
    select now() - make_interval(days => greatest(1, least(p_days, 366))) as since, greatest(1, least(p_days, 366)) as days,
      app.workspace_day(p_workspace_id) as today, app.workspace_zone(p_workspace_id) as zone
    where p_workspace_id = any (app.my_workspaces())
  ), seen as materialized (
    select v.* from public.offerly_page_views v, asked where v.workspace_id = p_workspace_id and v.created_at >= asked.since
  ), saved as materialized (
    select d.* from public.offerly_downloads d, asked where d.workspace_id = p_workspace_id and d.created_at >= asked.since
  ), counted as (
    select (created_at at time zone zone)::date as day, count(*) filter (where page = 'docs') as docs,
      count(*) filter (where page = 'proposal') as proposal, count(*) filter (where page = 'sales') as sales
    from seen, asked group by 1
  )
  select jsonb_build_object(
    'totalViews', (select count(*) from seen),
    'uniqueSessions', (select count(distinct session_id) from seen),
    'seconds', (select coalesce(sum(seconds), 0) from seen),
    'totalDownloads', (select count(*) from saved),
    'viewsByPage', (select coalesce(jsonb_agg(jsonb_build_object('page', page, 'count', n) order by first), '[]')
      from (select page, count(*) as n, min(created_at) as first from seen group by 1) p),
    'viewsByDay', (select jsonb_agg(jsonb_build_object('date', d.day::date, 'docs', coalesce(docs, 0), 'proposal', coalesce(proposal, 0),
        'sales', coalesce(sales, 0)) order by d.day)
      from asked cross join generate_series(today - days + 1, today, interval '1 day') d (day) left join counted c on c.day = d.day::date),
    'referrerBreakdown', (select coalesce(jsonb_agg(jsonb_build_object('name', name, 'value', n) order by n desc, first), '[]')
      from (select app.visit_source(referrer) as name, count(*) as n, min(created_at) as first from seen group by 1 order by 2 desc, 3 limit 5) r),
    'downloadsByDoc', (select coalesce(jsonb_agg(jsonb_build_object('name', name, 'downloads', n, 'format', format) order by n desc, first), '[]')
      from (select document_name as name, count(*) as n, min(created_at) as first, (array_agg(format order by created_at))[1] as format
        from saved group by 1 order by 2 desc, 3 limit 8) d),
    'sections', (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', title, 'page', page, 'readers', readers, 'seconds', seconds)
        order by seconds desc, id), '[]')
      from (select s.id, s.title, s.page, count(*) as readers, sum(r.value::int) as seconds
        from seen cross join jsonb_each_text(reading) r join public.offerly_content_sections s on s.id = r.key::uuid
        where r.value::int > 0 group by s.id order by 5 desc, 1 limit 10) t))
$$;

select app.offer('public.offerly_figures(uuid,integer)', 'authenticated');

create or replace function public.offerly_link_figures(p_workspace_id uuid)
returns table (link_id uuid, views int, seconds int, last_at timestamptz) language sql stable set search_path = '' as $$
  select v.link_id, count(*)::int, sum(v.seconds)::int, max(v.created_at)
  from public.offerly_page_views v where v.workspace_id = p_workspace_id group by 1
$$;

select app.offer('public.offerly_link_figures(uuid)', 'authenticated');

create or replace function app.offerly_count_text() returns trigger language plpgsql set search_path = '' as $$
begin
  new.title := trim(new.title);
  if tg_op = 'UPDATE' and new.body is distinct from old.body then new.body_revision := old.body_revision + 1; end if;
  return new;
end $$;

create or replace function app.offerly_tell_of_section() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif tg_op = 'UPDATE' then
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title', 'publish_at', 'expire_at'));
  elsif exists (select from public.workspaces where id = old.workspace_id) then
    perform app.happened(old, 'deleted');
  end if;
  return null;
end $$;

create or replace function public.save_offerly_text(p_section_id uuid, p_revision integer, p_body jsonb)
returns table (is_saved boolean, revision integer, body jsonb) language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare v_revision integer;
begin
  update public.offerly_content_sections set body = p_body
  where id = p_section_id and body_revision = p_revision returning body_revision into v_revision;
  if found then
    return query select true, v_revision, null::jsonb;
    return;
  end if;
  return query select false, s.body_revision, s.body from public.offerly_content_sections s
    -- The same revision again: the row is there to read and not to change.
    where s.id = p_section_id and s.body_revision <> p_revision;
  if not found then
    raise exception 'You can''t change this section, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

select app.offer('public.save_offerly_text(uuid,integer,jsonb)', 'authenticated');

create or replace function public.offerly_set_status(p_ids uuid[], p_status text) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_publishes constant boolean := p_status = 'published';
  v_sections public.offerly_content_sections[];
begin
  perform from public.offerly_content_sections where id = any (p_ids) order by id for update;
  update public.offerly_content_sections set
    status = p_status,
    published_title = case when v_publishes then title end,
    published_body = case when v_publishes then body end,
    published_at = case when v_publishes then now() end
  where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor'));
  select coalesce(array_agg(s), '{}') into v_sections from public.offerly_content_sections s
  where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor'));
  if cardinality(v_sections) <> (select count(distinct id) from unnest(p_ids) id) then
    raise exception 'You can''t change these sections, or one of them no longer exists.' using errcode = '42501';
  end if;
  perform app.happened(v_sections, case when v_publishes then 'published' else 'taken_off' end);
end $$;

select app.offer('public.offerly_set_status(uuid[],text)', 'authenticated');

create or replace function public.offerly_order_sections(p_ids uuid[]) returns void language sql set search_path = '' as $$
  update public.offerly_content_sections s set position = n
  from unnest(p_ids) with ordinality o (id, n) where s.id = o.id and s.position <> n
$$;

select app.offer('public.offerly_order_sections(uuid[])', 'authenticated');

create or replace function app.offerly_tell_of_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_section public.offerly_content_sections;
begin
  select * into v_section from public.offerly_content_sections where id = new.section_id;
  perform app.happened(v_section, 'commented', array(
    select v_section.created_by
    union select user_id from public.offerly_comments where section_id = new.section_id
    union select unnest(app.people_named(v_section.workspace_id, new.content))), jsonb_build_object('message', left(new.content, 500)));
  return null;
end $$;

create or replace function public.offerly_comment_counts(p_workspace_id uuid, p_page text)
returns table (section_id uuid, open_count int) language sql stable set search_path = '' as $$
  select c.section_id, count(*)::int from public.offerly_comments c join public.offerly_content_sections s on s.id = c.section_id
  where s.workspace_id = p_workspace_id and s.page = p_page and c.parent_id is null and not c.is_resolved group by 1
$$;

select app.offer('public.offerly_comment_counts(uuid,text)', 'authenticated');

create or replace function app.offerly_setting(p_workspace_id uuid, p_key text) returns text
language sql stable security definer set search_path = '' as $$
  select nullif(trim(value #>> '{}'), '') from public.offerly_settings where workspace_id = p_workspace_id and key = p_key
$$;

create or replace function public.offerly_open_page(p_link_id uuid, p_visitor text, p_session text default null, p_referrer text default null)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_link public.offerly_shared_links;
  v_view_id uuid;
begin
  select * into strict v_link from public.offerly_shared_links where id = p_link_id;
  if app.let_visitor('offerly ' || v_link.id, p_visitor) then
    insert into public.offerly_page_views (workspace_id, link_id, page, session_id, referrer)
    values (v_link.workspace_id, v_link.id, v_link.target, nullif(p_session, ''), nullif(p_referrer, '')) returning id into v_view_id;
    if not exists (select from public.offerly_page_views where link_id = v_link.id and id <> v_view_id) then
      perform app.happened(v_link, 'opened', array[v_link.created_by], '{"by": "A visitor", "notice": "Your link was opened for the first time"}');
    end if;
  end if;
  return jsonb_build_object(
    'title', v_link.title,
    'view', v_view_id,
    'company', coalesce(app.offerly_setting(v_link.workspace_id, 'page.company'), (select name from public.workspaces where id = v_link.workspace_id)),
    'accent', app.offerly_setting(v_link.workspace_id, 'page.accent'),
    'footer', app.offerly_setting(v_link.workspace_id, 'page.footer'),
    'sections', (
      select coalesce(jsonb_agg(jsonb_build_object('id', id, 'title', published_title, 'body', published_body) order by position, id), '[]')
      from public.offerly_content_sections
      where workspace_id = v_link.workspace_id and page = v_link.target and status = 'published'
        and coalesce(publish_at <= now(), true) and coalesce(expire_at > now(), true)));
end $$;

select app.offer('public.offerly_open_page(uuid,text,text,text)', 'service_role');

create or replace function public.offerly_note_reading(p_link_id uuid, p_view_id uuid, p_seconds jsonb) returns void
language sql security definer set search_path = '' as $$
  update public.offerly_page_views v set reading = r.reading, seconds = r.total
  from (
    select jsonb_object_agg(s.id, n) as reading, least(sum(n), max(open_for)) as total
    from public.offerly_page_views w
      cross join lateral (select extract(epoch from now() - w.created_at)::int as open_for) o
      cross join jsonb_each_text(p_seconds) e
      join public.offerly_content_sections s on s.id = app.as_id(e.key) and s.workspace_id = w.workspace_id and s.page = w.page
      cross join lateral (select least(e.value::numeric, open_for)::int as n) t
    where w.id = p_view_id and w.link_id = p_link_id and w.created_at > now() - interval '1 day'
  ) r
  where v.id = p_view_id and r.total > v.seconds
$$;

select app.offer('public.offerly_note_reading(uuid,uuid,jsonb)', 'service_role');

create or replace function public.offerly_note_download(p_link_id uuid, p_visitor text, p_format text) returns void
language sql security definer set search_path = '' as $$
  insert into public.offerly_downloads (workspace_id, link_id, document_name, format)
  select workspace_id, id, title, p_format from public.offerly_shared_links
  where id = p_link_id and app.let_visitor('offerly ' || p_link_id || ' saved', p_visitor, 60)
$$;

select app.offer('public.offerly_note_download(uuid,text,text)', 'service_role');

create or replace function app.offerly_tell_of_link() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif old.is_active and not new.is_active then
    perform app.happened(new, 'ended');
  end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

select app.protect_workspace('public.offerly_content_sections'), app.protect_workspace('public.offerly_templates'),
  app.protect_workspace('public.offerly_settings'), app.protect_workspace('public.offerly_shared_links'),
  app.protect_workspace('public.offerly_page_views'), app.protect_workspace('public.offerly_downloads');
select app.only_read('public.offerly_page_views'), app.only_read('public.offerly_downloads');

-- What is published is copied by offerly_set_status alone.
revoke insert, update on public.offerly_content_sections from authenticated;
grant insert (id, workspace_id, page, title, body, position, publish_at, expire_at, created_by),
  update (title, body, position, publish_at, expire_at) on public.offerly_content_sections to authenticated;

-- A link's address is the database's own, and one that has ended stays so.
revoke insert, update, delete on public.offerly_shared_links from authenticated;
grant insert (workspace_id, target, title, expires_at), update (title, is_active, expires_at) on public.offerly_shared_links to authenticated;
create policy ended on public.offerly_shared_links as restrictive for update to authenticated using (is_active) with check (true);
select app.open_outside('public.offerly_shared_links', 'offerly', true);

-- Whoever reads the section reads what is said about it. Editors talk, and words are their writer's own.
select app.lock_table('public.offerly_comments');
create policy read on public.offerly_comments for select to authenticated using (section_id in (select id from public.offerly_content_sections));
create policy write on public.offerly_comments to authenticated using (section_id in (
  select id from public.offerly_content_sections where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));
create policy own_words on public.offerly_comments as restrictive for delete to authenticated using (user_id = (select auth.uid())
  or section_id in (select id from public.offerly_content_sections where workspace_id = any ((select app.my_workspaces('admin'))::uuid[])));
revoke insert, update on public.offerly_comments from authenticated;
grant insert (section_id, parent_id, content), update (is_resolved, resolved_by, resolved_at) on public.offerly_comments to authenticated;

select app.touches('public.offerly_content_sections');
create trigger count_text before insert or update on public.offerly_content_sections for each row execute function app.offerly_count_text();

select app.keep_history('public.offerly_content_sections', 'offerly', 'section', 'title', '{page}-editor/{id}', p_remains => 'viewer');
select app.keep_history('public.offerly_shared_links', 'offerly', 'link', 'title', 'links');
create trigger tell after insert or update or delete on public.offerly_content_sections for each row execute function app.offerly_tell_of_section();
create trigger tell after insert on public.offerly_comments for each row execute function app.offerly_tell_of_comment();
create trigger tell after insert or update on public.offerly_shared_links for each row execute function app.offerly_tell_of_link();

select app.announce('public.offerly_content_sections', 'public.offerly_templates', 'public.offerly_comments', 'public.offerly_settings',
  'public.offerly_shared_links');
