-- Adds what was asked and answered to the end of a chat. Two windows may do so at the same moment. A question
-- that is asked again after its answer broke off keeps its ids, and takes the place of what had come.
create or replace function public.add_ai_messages(p_conversation_id uuid, p_messages jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v_ids uuid[] := array(select (m ->> 'id')::uuid from jsonb_array_elements(p_messages) m);
  v_last integer;
begin
  perform from public.ai_conversations where id = p_conversation_id for update;
  if not found then return; end if;
  -- The first try may notice only now that nobody listens any more.
  if exists (select from public.ai_messages
    where conversation_id = p_conversation_id and id = any (v_ids) and role = 'assistant' and not is_stopped)
  then return; end if;
  delete from public.ai_messages where conversation_id = p_conversation_id and id = any (v_ids);
  select coalesce(max(position), 0) into v_last from public.ai_messages where conversation_id = p_conversation_id;
  insert into public.ai_messages (id, conversation_id, role, text, parts, attachments, is_stopped, usage, position)
  select (m ->> 'id')::uuid, p_conversation_id, m ->> 'role', m ->> 'text', coalesce(m -> 'parts', '[]'),
    coalesce(m -> 'attachments', '[]'), coalesce((m ->> 'is_stopped')::boolean, false), m -> 'usage', v_last + n
  from jsonb_array_elements(p_messages) with ordinality e (m, n);
  update public.ai_conversations set last_message_at = now(),
    message_count = (select count(*) from public.ai_messages where conversation_id = p_conversation_id)
  where id = p_conversation_id;
end $$;

-- Rows are put into an order by `order_rows` alone.
drop function public.place_rows(uuid, jsonb);
