-- What is said about a matter: among colleagues, with the client on their page, and with the other side by letter. A thread
-- never changes its channel, and what was sent stands.

-- Writes one message, and has whoever it is for hear of it.
create or replace function app.juriva_add_message(p_thread public.juriva_threads, p_message jsonb) returns public.juriva_messages
language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_messages;
  v_people uuid[];
begin
  insert into public.juriva_messages (workspace_id, thread_id, sender_id, sender_name, sender_email, body, earlier, files, mail_id)
  values (p_thread.workspace_id, p_thread.id, (p_message ->> 'sender_id')::uuid, left(coalesce(p_message ->> 'sender_name', 'Unknown'), 300),
    left(p_message ->> 'sender_email', 320), left(coalesce(nullif(trim(p_message ->> 'body', E' \r\n\t'), ''), '(no text)'), 100000),
    left(nullif(p_message ->> 'earlier', ''), 100000), app.list(p_message -> 'files'), left(nullif(p_message ->> 'mail_id', ''), 500))
  on conflict (thread_id, mail_id) do nothing returning * into v;
  if v.id is null then return v; end if;
  update public.juriva_threads set last_message = left(v.body, 300), last_at = v.created_at, last_by = v.sender_id where id = p_thread.id;
  -- Whoever has put the conversation away finds it in the inbox again.
  update public.juriva_thread_marks set is_archived = false where thread_id = p_thread.id and is_archived and user_id is distinct from v.sender_id;
  select array_agg(user_id) into v_people from (
    select unnest(p_thread.participants || p_thread.created_by) as user_id union select unnest(app.people_named(p_thread.workspace_id, v.body))) p;
  -- What comes from outside is for whoever has the matter by now. Where nobody of them is left, whoever runs the workspace answers.
  if v.sender_id is null then
    v_people := v_people || app.juriva_first_here(p_thread.workspace_id,
      variadic (select responsible_id from public.juriva_matters where id = p_thread.matter_id) || v_people);
  end if;
  perform app.notify(p_thread, 'message', v_people, jsonb_build_object('notice', format('%s wrote: %s', v.sender_name, p_thread.subject), 'message', left(v.body, 300)));
  -- The log says who wrote and when. The words stay in the conversation.
  perform app.happened(p_thread, 'written', p_details => jsonb_build_object('by', v.sender_name));
  return v;
end $$;

create or replace function public.juriva_open_thread(p_thread jsonb, p_body text) returns uuid language plpgsql security definer set search_path = '' as $$
declare
  v public.juriva_threads := jsonb_populate_record(null::public.juriva_threads, p_thread);
begin
  if not coalesce(v.workspace_id = any (app.my_agreement_workspaces()), false) then
    raise exception 'You can''t write here.' using errcode = '42501';
  elsif v.channel <> 'internal' and not app.is_address(coalesce(trim(v.recipient_email), '')) then
    raise exception 'Write their address like name@example.com.' using errcode = '23514', detail = 'recipient_email';
  elsif v.channel = 'client' and v.matter_id is null then
    raise exception 'Choose the matter: the client reads this on its page.' using errcode = '23514', detail = 'matter_id';
  end if;
  insert into public.juriva_threads (workspace_id, matter_id, subject, channel, recipient_name, recipient_email, participants, created_by)
  values (v.workspace_id, v.matter_id, v.subject, v.channel, nullif(trim(v.recipient_name), ''),
    case when v.channel <> 'internal' then lower(trim(v.recipient_email)) end, coalesce(v.participants, '{}'), auth.uid())
  returning * into v;
  perform public.juriva_write(v.id, p_body);
  return v.id;
end $$;
select app.offer('public.juriva_open_thread(jsonb,text)', 'authenticated');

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

-- A letter of its author to the other side. An answer comes back to the thread.
create or replace function app.juriva_post(p_thread public.juriva_threads, p_message public.juriva_messages) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_letter uuid;
  v_number constant text := (select matter_number from public.juriva_matters where id = p_thread.matter_id);
begin
  perform public.count_letter(p_thread.recipient_email, auth.uid(), p_thread.workspace_id, 'thread ' || p_thread.id,
    -- Whoever wrote to us may be answered.
    case when exists (select from public.juriva_messages where thread_id = p_thread.id and mail_id is not null) then 100000 end);
  select app.send_letter('juriva', p_thread.workspace_id, p_thread.recipient_email, jsonb_build_object(
      'from_name', p_message.sender_name, 'subject', '{{subject}}', 'plain', plain,
      'html', '<body><div dir="auto" style="font-family:Arial,sans-serif;font-size:14px;line-height:21px">' || html || '</div></body>',
      'fields', fields || jsonb_build_object('subject', p_thread.subject || coalesce(format(' [%s]', v_number), ''))),
    (select mail_id from public.juriva_messages where thread_id = p_thread.id and mail_id is not null order by created_at desc limit 1))
  into v_letter from app.letter_text(p_message.body, true);
  update public.juriva_messages set letter_id = v_letter, delivery = 'waiting' where id = p_message.id;
end $$;

-- What became of these letters, and who answered them.
create or replace function app.juriva_told(p_events jsonb) returns void language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_message public.juriva_messages;
  v_thread public.juriva_threads;
begin
  for v in select e ->> 'event' as event, (e ->> 'id')::uuid as id, e from jsonb_array_elements(p_events) e loop
    select * into v_message from public.juriva_messages where letter_id = v.id;
    continue when v_message.id is null;
    select * into v_thread from public.juriva_threads where id = v_message.thread_id for update;
    if v.event = 'replied' then
      update public.juriva_messages set delivery = 'sent', delivery_error = null where id = v_message.id and delivery = 'uncertain';
      perform app.juriva_add_message(v_thread, jsonb_build_object('sender_name', coalesce(nullif(v.e ->> 'name', ''), v.e ->> 'from', v_thread.recipient_name),
        'sender_email', v.e -> 'from', 'body', v.e -> 'text', 'earlier', v.e -> 'earlier', 'files', v.e -> 'files', 'mail_id', v.e -> 'message_id'));
    elsif v.event in ('sent', 'held', 'failed', 'uncertain', 'dropped', 'bounced') then
      update public.juriva_messages set delivery = v.event, delivery_error = left(v.e ->> 'error', 1000) where id = v_message.id;
      if v.event in ('failed', 'uncertain', 'dropped', 'bounced') then
        perform app.notify(v_thread, 'failed', array[app.juriva_first_here(v_thread.workspace_id, v_message.sender_id)], jsonb_build_object('severity', 'warning',
          'notice', format(case v.event when 'uncertain' then 'A letter to %s may not have arrived' else 'A letter to %s did not arrive' end, v_thread.recipient_email),
          'message', coalesce(v.e ->> 'error', v_thread.subject)));
      end if;
    end if;
  end loop;
end $$;

-- What came with letters, which the backend alone files.
create or replace function app.juriva_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not p_write and not exists (select from unnest(p_paths) path where coalesce(app.as_id(split_part(path, '/', 1)) <> all (app.my_agreement_workspaces()), true))
$$;
