-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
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

create or replace function public.offerly_open_page(p_link_id uuid, p_visitor text, p_session text default null, p_referrer text default null)
returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_link public.offerly_shared_links;
  v_view_id uuid;
begin
  select * into strict v_link from public.offerly_shared_links where id = p_link_id;
  if p_visitor <> '' and app.let_visitor('offerly ' || v_link.id, p_visitor) then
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
set check_function_bodies = on;
-- End of the functions.
