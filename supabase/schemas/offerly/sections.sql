-- Sales pages are written in sections. What visitors read is a copy of its own, made when a section is published.

-- People go on writing below what is published, and each change of the text counts, so that nobody saves over another's.
create or replace function app.offerly_count_text() returns trigger language plpgsql set search_path = '' as $$
begin
  new.title := trim(new.title);
  if tg_op = 'UPDATE' and new.body is distinct from old.body then
    new.body_revision := old.body_revision + 1;
    -- Whoever stores their own words brings along those of others, who may still be at it.
    new.writers := coalesce((select jsonb_object_agg(key, value) from jsonb_each(old.writers) where (value #>> '{}')::timestamptz > now() - interval '1 hour'), '{}')
      || case when auth.uid() is null then '{}' else jsonb_build_object(auth.uid(), now()) end;
  end if;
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

create or replace function app.offerly_tell_of_template() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    perform app.happened(new, 'created');
  elsif exists (select from public.workspaces where id = old.workspace_id) then
    perform app.happened(old, 'deleted');
  end if;
  return null;
end $$;

-- Stores a text if it is still the one that the writer began from; else answers with what others stored meanwhile, for the
-- writer to take in first.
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

-- Shows sections as they read now, or takes them off their pages: all of them or none. Texts are stored while they are
-- typed. Where a colleague is in the midst of it, nothing is published and the answer says who writes where, until the
-- caller wants their words as they stand. So it is, without a writer, where a text still has the gaps of its template: "…".
create or replace function public.offerly_set_status(p_ids uuid[], p_status text, p_with_unfinished boolean default false)
returns table (title text, writer text) language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  v_publishes constant boolean := p_status = 'published';
  v_sections public.offerly_content_sections[];
begin
  perform from public.offerly_content_sections
  where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor')) order by id for update;
  if v_publishes and not p_with_unfinished then
    return query
      select s.title, u.writer from public.offerly_content_sections s cross join lateral (
        select app.person_label(w.key::uuid) as writer, w.value as since from jsonb_each_text(s.writers) w
        where w.key <> auth.uid()::text and w.value::timestamptz > now() - interval '2 minutes'
        union all select '', null where jsonb_path_exists(s.body, '$.**.text ? (@ like_regex "(^|\\s)…")')) u
      where s.id = any (p_ids) and s.workspace_id = any (app.my_workspaces('editor')) and s.body is distinct from s.published_body
      order by s.position, s.id, u.since;
    if found then return; end if;
  end if;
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
select app.offer('public.offerly_set_status(uuid[],text,boolean)', 'authenticated');

create or replace function public.offerly_order_sections(p_ids uuid[]) returns void language sql set search_path = '' as $$
  update public.offerly_content_sections s set position = n
  from unnest(p_ids) with ordinality o (id, n) where s.id = o.id and s.position <> n
$$;
select app.offer('public.offerly_order_sections(uuid[])', 'authenticated');

-- Whoever wrote the section, talked about it or is named hears of a comment.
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

-- Pictures of a deleted text go after a month, unless another one shows them by then: sections are made of templates, and
-- of what somebody was writing when theirs was deleted.
create or replace function app.offerly_let_pictures_go() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('offerly-pictures', jsonb_build_object('workspace_id', workspace_id, 'keys', jsonb_agg(key)),
    now() + interval '30 days')
  from (
    select distinct (to_jsonb(g) ->> 'workspace_id')::uuid as workspace_id, app.offerly_pictures_in(to_jsonb(g)) as key from gone g
  ) k
  where exists (select from public.workspaces w where w.id = workspace_id)
  group by workspace_id;
  return null;
end $$;

create or replace function app.offerly_pictures_in(p_record jsonb) returns setof text language sql immutable set search_path = '' as $$
  select distinct key #>> '{}' from jsonb_path_query(p_record, 'lax $.**."data-s3-key"') key where key #>> '{}' ~ '^pictures/[0-9a-f-]{36}$'
$$;

create or replace function public.offerly_unused_pictures(p_workspace_id uuid, p_keys text[]) returns setof text
language sql stable security definer set search_path = '' as $$
  select unnest(p_keys)
  except select app.offerly_pictures_in(jsonb_build_array(body, published_body)) from public.offerly_content_sections where workspace_id = p_workspace_id
  except select app.offerly_pictures_in(content) from public.offerly_templates where workspace_id = p_workspace_id
$$;
select app.offer('public.offerly_unused_pictures(uuid,text[])', 'service_role');

-- The pictures of sections and templates, which the links open to visitors.
create or replace function app.offerly_may_use_files(p_paths text[], p_write boolean) returns boolean language sql immutable set search_path = '' as $$
  select true
$$;
