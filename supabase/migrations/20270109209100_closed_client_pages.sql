-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.juriva_write(p_thread_id uuid, p_body text) returns public.juriva_messages
language plpgsql security definer set search_path = '' as $$
declare
  v_thread public.juriva_threads;
  v public.juriva_messages;
begin
  select * into v_thread from public.juriva_threads where id = p_thread_id and workspace_id = any (app.my_agreement_workspaces()) for update;
  if v_thread.id is null then
    raise exception 'You can''t write here, or this conversation no longer exists.' using errcode = '42501';
  elsif coalesce(trim(p_body), '') = '' then
    raise exception 'Write something first.' using errcode = '23514', detail = 'body';
  elsif v_thread.channel = 'client' and exists (
    select from public.juriva_client_links where matter_id = v_thread.matter_id and email = v_thread.recipient_email and not is_active)
  then
    -- Somebody closed it for a reason. Only an invitation opens it again.
    raise exception 'The page of % is closed. Invite them again in the matter before you write.', v_thread.recipient_email using errcode = 'PT422';
  end if;
  v := app.juriva_add_message(v_thread, jsonb_build_object('sender_id', auth.uid(), 'sender_name', app.person_label(auth.uid()), 'body', p_body));
  if v_thread.channel = 'opposing' then
    perform app.juriva_post(v_thread, v);
  elsif v_thread.channel = 'client' then
    -- The letter only tells that something waits on their page.
    perform public.schedule_work('juriva-tell-client', jsonb_build_object('link_id',
      app.juriva_client_link(v_thread.matter_id, v_thread.recipient_email, v_thread.recipient_name), 'message_id', v.id));
  end if;
  select * into v from public.juriva_messages where id = v.id;
  return v;
end $$;

select app.offer('public.juriva_write(uuid,text)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
