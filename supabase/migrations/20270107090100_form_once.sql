-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.assistra_take_form(p_link_id uuid, p_form jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v public.assistra_outside_links;
  v_ticket public.assistra_tickets;
begin
  select * into v from public.assistra_outside_links where id = p_link_id and kind in ('desk', 'ticket');
  if v.kind = 'ticket' then
    select * into v_ticket from public.assistra_tickets where id = v.ticket_id;
    perform app.assistra_receive(v_ticket, jsonb_build_object('text', p_form -> 'text'));
  elsif v.kind = 'desk' then
    -- Where the answer got lost on the way, people press "Send" again.
    if exists (
      select from public.assistra_tickets t join public.assistra_contacts c on c.id = t.contact_id
      where t.workspace_id = v.workspace_id and t.channel = 'form' and t.created_at > now() - interval '1 hour'
        and lower(c.email) = lower(trim(p_form ->> 'email'))
        and t.subject = left(trim(p_form ->> 'subject'), 500) and t.description = left(p_form ->> 'text', 20000)
    ) then return; end if;
    v_ticket := app.assistra_open_ticket(v.workspace_id, jsonb_build_object(
      'subject', p_form -> 'subject', 'description', p_form -> 'text', 'channel', 'form',
      'contact', jsonb_build_object('email', p_form -> 'email', 'name', p_form -> 'name')));
    perform app.assistra_receive(v_ticket, p_form - 'mail_id' - 'files' - 'earlier' - 'is_automatic');
  end if;
end $$;

select app.offer('public.assistra_take_form(uuid,jsonb)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
