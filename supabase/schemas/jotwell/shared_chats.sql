-- A shared chat for a visitor, who is counted. Nothing once its owner may no longer read it themselves, or
-- show it to others.
create or replace function public.read_shared_chat(p_link_id uuid, p_viewer text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare v_chat public.ai_conversations;
begin
  select c.* into v_chat from public.ai_conversation_links l
  join public.ai_conversations c on c.id = l.conversation_id
  join public.workspace_members m on m.workspace_id = c.workspace_id and m.user_id = c.user_id
  left join public.pages p on p.id = c.page_id
  where l.id = p_link_id and app.role_rank(m.role) >= app.role_rank('editor')
    and (p.private_to is null or p.private_to = c.user_id) and p.deleted_at is null;
  if not found then return null; end if;
  insert into public.ai_link_views as v (link_id, viewer) values (p_link_id, p_viewer)
  on conflict (link_id, day, viewer) do update set views = v.views + 1, last_at = now();
  return jsonb_build_object('title', v_chat.title, 'messages', (
    select coalesce(jsonb_agg(jsonb_build_object('id', m.id, 'role', m.role, 'text', m.text) order by m.position), '[]')
    from public.ai_messages m where m.conversation_id = v_chat.id and m.text <> ''
  ));
end $$;
select app.offer('public.read_shared_chat(uuid,text)', 'service_role');

create or replace function public.get_chat_share_figures(p_link_id uuid) returns jsonb
language sql stable set search_path = '' as $$
  select jsonb_build_object(
    'daily', coalesce((select jsonb_object_agg(day, views) from (
      select day, sum(views) as views from public.ai_link_views
      where link_id = p_link_id and day > (now() at time zone 'UTC')::date - 30 group by day) d), '{}'),
    'totalViews', coalesce(sum(views), 0),
    'uniqueViewers', count(distinct viewer) filter (where last_at > now() - interval '24 hours'),
    'lastViewedAt', max(last_at))
  from public.ai_link_views where link_id = p_link_id
$$;
select app.offer('public.get_chat_share_figures(uuid)', 'authenticated');
