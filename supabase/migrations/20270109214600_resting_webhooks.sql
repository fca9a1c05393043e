-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.rest_webhook(p_webhook_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.due_work set due_at = now() + interval '5 minutes'
  where kind = 'webhook-delivery' and lane = p_webhook_id::text and status = 'waiting' and due_at < now() + interval '5 minutes'
$$;

select app.offer('public.rest_webhook(uuid)', 'service_role');
set check_function_bodies = on;
-- End of the functions.
