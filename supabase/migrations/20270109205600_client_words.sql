-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.juriva_client_page(p_link_id uuid) returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_link public.juriva_client_links;
  v_matter public.juriva_matters;
begin
  update public.juriva_client_links set seen_at = now() where id = p_link_id and is_active returning * into v_link;
  select * into v_matter from public.juriva_matters where id = v_link.matter_id;
  if v_matter.id is null then return null; end if;
  return jsonb_build_object(
    'firm', public.juriva_firm(v_link.workspace_id),
    'name', v_link.name, 'matter', app.juriva_shown_matter(v_matter),
    'threads', (
      select coalesce(jsonb_agg(jsonb_build_object('id', t.id, 'subject', t.subject, 'messages', (
        select jsonb_agg(jsonb_build_object('id', m.id, 'sender', m.sender_name, 'content', m.body, 'time', m.created_at, 'isOwn', m.sender_email is not null) order by m.created_at, m.id)
        from public.juriva_messages m where m.thread_id = t.id)) order by t.last_at desc, t.id), '[]')
      from public.juriva_threads t where t.matter_id = v_link.matter_id and t.channel = 'client' and t.recipient_email = v_link.email));
end $$;

select app.offer('public.juriva_client_page(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
